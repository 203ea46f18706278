import { LARGEST_STAGE } from '@common/live-messages';
import { leaveTrace } from '@foundation/http';
import { ownUserId, useMulTeachersModule, useStatusBarModule } from '../../store';
import type { StageReports } from '../contract';

const USUAL_ANSWER_S = 30;

/** Seconds for an answer: nothing and 0 stand for the usual time, -1 for no limit. */
export const answerTime = (given: unknown) => Number(given) || USUAL_ANSWER_S;

export const isForMe = ({ targetTeacherId }: { targetTeacherId: string | null }) =>
  String(targetTeacherId) === ownUserId();

/** Whether the network carries one more person. */
export function isNetworkGood(reports: StageReports): boolean {
  const { isUnusualNetwork, serviceNotReady } = useStatusBarModule();
  if (!isUnusualNetwork && !serviceNotReady) return true;
  reports.emit('refused', 'badNetwork');
  return false;
}

export function hasFreePlace(reports: StageReports): boolean {
  if (useMulTeachersModule().getOnStageCount < LARGEST_STAGE) return true;
  reports.emit('refused', 'fullStage');
  return false;
}

/** A message that nobody got must not look like a sent one. */
export async function isSent(sending: Promise<unknown>, reports: StageReports): Promise<boolean> {
  try {
    await sending;
    return true;
  } catch (error) {
    leaveTrace(error);
    reports.emit('refused', 'notSent');
    return false;
  }
}
