/*
 * Reports a step of the big class together with the stored lesson's ids, over which the caller's
 * `params` and `fields` win.
 */
import type { LessonRecord } from '@common/records';
import { LocalStore } from '../settings/local-store';
import { sendReport } from './report-form';

/** A step of the big class: `bigClassKpiReport({ step: 'login' }, { kpi_key: 'imInit' })`. */
export function bigClassKpiReport(
  params: Record<string, unknown>,
  fields: Record<string, unknown> = {},
): void {
  // An empty or zero user id falls through to the next source. `params` follows `...fields`, so a
  // `params` among the fields is overwritten.
  void sendReport(() => {
    const lesson: Partial<LessonRecord> = LocalStore.getRecord<LessonRecord>('bigClass') ?? {};
    return {
      client: 10,
      kpi_client: 3,
      user_id: params.real_user_id || params.user_id || lesson.real_user_id,
      app_id: lesson.app_id,
      ...fields,
      params: {
        app_id: lesson.app_id ?? '',
        lesson_id: lesson.id ?? '',
        real_user_id: lesson.real_user_id ?? '',
        role: lesson.role ?? '',
        ...params,
      },
    };
  });
}
