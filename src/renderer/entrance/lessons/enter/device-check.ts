/*
 * Asks the server whether this machine is strong enough for a class and, if not, lets the user
 * decide in a dialog. The check is skipped for a user who has switched the reminder off. Otherwise
 * the answer is stored, reported and turned into the result, and declining opens the help page if
 * the verdict has one.
 */
import type { LessonRecord } from '@common/records';
import { bigClassKpiReport } from '@foundation/reports';
import { LocalStore, SystemInfo } from '@foundation/settings';
import { answerOf } from '@foundation/ui';
import type { EntrancePage } from '../../page';
import type { DeviceVerdict } from '../../services/user-records';
import LackOfPerformance, { type DeviceAnswer } from './LackOfPerformance.vue';

interface Device {
  memGB: number;
  processor: string;
}

/** False when the user was told that the machine is too weak and went to read what it needs. */
export async function canIEnterClassRoom(
  { ipc, services }: EntrancePage,
  lesson: LessonRecord,
): Promise<boolean> {
  const silenced = LocalStore.getSingleData('dontShowLackOfPerformanceDialogAgainList') ?? {};
  if (silenced[lesson.real_user_id]) return true;

  const { cpuName: processor, totalMem } = SystemInfo.getSystemInformation();
  // Dividing by 2 ** 30 turns bytes into gigabytes: 17179869184 gives 16.
  const device = { processor, memGB: totalMem / 2 ** 30 };
  const verdict = await services.user
    .deviceDetection({
      processor,
      storage: device.memGB,
      appId: lesson.app_id,
      sv: LocalStore.getSingleData('sv') ?? '',
    })
    // A failed check must not keep anybody out of a class.
    .catch(() => undefined);
  // A failed request leaves no verdict and counts like a machine that needs no warning.
  if (!verdict?.need_weak_alert) return true;

  const answer = await answerOf<DeviceAnswer>(LackOfPerformance, () => ({
    canContinue: Boolean(verdict.can_enter_live),
  }));
  // The choices of other users are spread in because the map is written as a whole.
  LocalStore.setData({
    dontShowLackOfPerformanceDialogAgainList: { ...silenced, [lesson.real_user_id]: answer.isReminderOff },
  });
  reportAnswer(lesson, device, verdict, answer.isReminderOff);
  if (!answer.isContinued && verdict.help_center_url) ipc.openExternal(verdict.help_center_url);
  return answer.isContinued;
}

function reportAnswer(lesson: LessonRecord, device: Device, verdict: DeviceVerdict, isReminderOff: boolean) {
  const { app_id, real_user_id, lesson_id, role } = lesson;
  bigClassKpiReport({
    report_content: JSON.stringify({
      dontShowLackOfPerformanceDialogAgain: isReminderOff,
      deviceInfo: device,
    }),
    api_name: 'client/qv.big_class.check_machine_notice',
    api_data: JSON.stringify(verdict),
    app_id,
    real_user_id,
    user_id: real_user_id,
    lesson_id,
    role,
  });
}
