/*
 * Decides whether the share of a window goes on: what `isMeeting` doesn't recognise passes
 * unasked, otherwise the answer to the dialog counts.
 */
import { SystemInfo } from '@foundation/settings';
import { answerOf } from '@foundation/ui';
import { publicClassIpc } from '../bridge';
import { useRoomModule } from '../store';
import MeetingAdvice from './MeetingAdvice.vue';
import { isMeeting } from './slide-shows';

/** False: the teacher would rather not share a meeting that nobody hears. */
export async function isShareWanted(windowName: string): Promise<boolean> {
  if (!isMeeting(windowName, SystemInfo.isMac())) return true;
  const { roomInfo, qualitySwitch } = useRoomModule();
  const { stream_url: server, stream_name: key } = roomInfo;
  const openHelp = () => publicClassIpc.openExternal(publicClassIpc.getServiceAddress('meetingHelp'));
  // The dialog gets server and key together or not at all: an empty one of them, or
  // `qualitySwitch` off, leaves `push` undefined.
  const push = qualitySwitch && server && key ? { server, key, openHelp } : undefined;
  return answerOf<boolean>(MeetingAdvice, () => ({ push }));
}
