import { t } from '@foundation/language';
import { isConfirmed } from '@foundation/ui/overlays/confirm';
import { toast } from '@foundation/ui/toast/toast';
import { LARGEST_STAGE } from '@common/live-messages';
import { ownUserId, useMulTeachersModule, useRoomModule, useStatusBarModule } from '../../store';
import { stageText } from './texts';

const USUAL_ANSWER_S = 30;

/** Seconds for an answer: nothing and 0 stand for the usual time, -1 for no limit. */
export const answerTime = (given: unknown) => Number(given) || USUAL_ANSWER_S;

export const isForMe = ({ targetTeacherId }: { targetTeacherId: string | null }) =>
  String(targetTeacherId) === ownUserId();

const tell = (title: string) => void isConfirmed({ title, confirmText: t('c_iKnow'), cancelText: '' });

export function tellNotOnStage(): void {
  tell(t(useRoomModule().isRoundTable ? 'l_noCurrently' : 'l_noBroadcast'));
}

/** Whether the network carries one more person; the teacher is told why not. */
export function isNetworkGood(): boolean {
  const { isUnusualNetwork, serviceNotReady } = useStatusBarModule();
  if (!isUnusualNetwork && !serviceNotReady) return true;
  toast.info(t('l_networkNotOk'));
  return false;
}

export function hasFreePlace(): boolean {
  if (useMulTeachersModule().getOnStageCount < LARGEST_STAGE) return true;
  tell(t('l_connLimit'));
  return false;
}

/** A message that nobody got must not look like a sent one. */
export async function isSent(sending: Promise<unknown>): Promise<boolean> {
  try {
    await sending;
    return true;
  } catch {
    toast.error(stageText('notSent'));
    return false;
  }
}
