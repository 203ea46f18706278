import { ref } from 'vue';
import { useRecovery } from '@foundation/ui';
import { useClassroom } from '../page';

/**
 * Tells the server that a share is over, again until it has arrived: the old record would keep others from sharing,
 * or show the share to whoever comes in. The record of a newer share stays.
 */
export function useRecordEnd(write: () => Promise<unknown>, isOver: () => boolean): () => Promise<void> {
  const { ipc } = useClassroom();
  const hasFailed = ref(false);

  async function recordEnd(): Promise<void> {
    try {
      if (isOver()) await write();
      hasFailed.value = false;
    } catch (error) {
      ipc.consoleLog(error, 'warn');
      hasFailed.value = true;
    }
  }
  useRecovery(() => hasFailed.value, recordEnd);

  return recordEnd;
}
