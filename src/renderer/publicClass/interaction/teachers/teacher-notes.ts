import { t, type TextKey } from '@foundation/language';
import { formatDuration } from '@foundation/utilities/time';
import type { OnlineUser } from '../../records';
import { isOwn, useTimersModule, type TeacherResult } from '../../store';

/** How a question has ended; of several the first one is shown. */
const RESULTS: readonly [result: TeacherResult, text: TextKey][] = [
  ['refuse', 'l_rejectedOther'],
  ['otherRefuse', 'l_otherrejected'],
  ['teacherQuitLive', 'l_endConnection'],
  ['applyCanceled', 'l_otherCancel'],
  ['unresponse', 'l_guestNoAnswer'],
  ['cancelInvite', 'l_cancelInvitation'],
  ['endedByHost', 'l_presenterEnd'],
  ['quitLive', 'l_endLink'],
  ['beenRefused', 'l_presenterDeclined'],
  ['refuseInvite', 'l_reject'],
  ['inviteTimeout', 'l_timeout'],
  ['ignoreByHost', 'l_presenterNotProcess'],
];

/** Notes about a teacher: a link and its clock, a question and the time for its answer, or its end. */
export function noteOf({ user_id, on_stage }: OnlineUser): string {
  const { left = {}, linkLasting = 0 } = useTimersModule().timers[user_id] ?? {};
  if (on_stage === 1) return `${t('l_connecting')} ${formatDuration(linkLasting, 'hh:mm:ss')}`;

  const { inviting, joining, appling, beInviting } = left;
  /** Without a limit there are no seconds. */
  const wait = (text: TextKey, seconds: number) => t(text) + (seconds > 0 ? ` ${seconds}s` : '');
  const ignored = (text: TextKey, seconds: number) =>
    t(text) + (seconds > 0 ? t('l_presenterInvite1_5') + seconds + t('l_presenterInvite_2') : '');
  if (joining) return t('l_agreeStudentApply');
  if (inviting) return wait('l_waitInvitation', inviting);
  if (appling) {
    return isOwn(user_id) ? wait('l_waitSpeakerAgree', appling) : ignored('l_otherInvite_1', appling);
  }
  if (beInviting) return ignored('l_presenterInvite_1', beInviting);
  const result = RESULTS.find(([name]) => left[name]);
  return result ? t(result[1]) : '';
}
