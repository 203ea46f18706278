import { endWithScope } from '@foundation/utilities/end-with-scope';
import { toast, type Toast } from '@foundation/ui';
import { useClassroom } from '../../page';
import { topBarText } from './texts';

/** Tells the teacher while the server has no room for the recording, which waits in this client until then. */
export function useRecordingSpace(): void {
  let notice: Toast | undefined;
  endWithScope(
    useClassroom().ipc.registerIpcEvent('recordingSpace', ({ type }) => {
      notice?.close();
      if (type === 'full') notice = toast.warning(topBarText('recordingWaits'), { stay: true });
    }),
    () => notice?.close(),
  );
}
