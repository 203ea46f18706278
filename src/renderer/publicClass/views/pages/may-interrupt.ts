import { t } from '@foundation/language';
import { isConfirmed } from '@foundation/ui';
import type { PresentationService } from '../../services/contract';
import { usePublicClassStore, useRoomModule } from '../../store';

function takeOverQuestion(): string {
  const role = t(usePublicClassStore().isDaviv ? 'l_justHost' : 'tutor');
  const isLive = useRoomModule().streamPushing;
  const busy = role + t(isLive ? 'l_living' : 'l_previewing');
  const ended = role + t(isLive ? 'l_islive' : 'l_isPreview');
  return t('l_hasOther') + busy + t('l_currentHasTeachers') + t('l_else') + ended;
}

/** A teacher is asked before the live or the preview of another one ends. */
export async function mayInterrupt(
  presentation: Pick<PresentationService, 'isInterrupting'>,
  question?: string,
): Promise<boolean> {
  const room = useRoomModule();
  while (presentation.isInterrupting()) {
    const wasLive = room.streamPushing;
    const message = question ?? takeOverQuestion();
    if (!(await isConfirmed({ title: t('inform'), message }))) return false;
    // A live that has begun meanwhile is another question.
    if (wasLive || !room.streamPushing) return true;
  }
  return true;
}
