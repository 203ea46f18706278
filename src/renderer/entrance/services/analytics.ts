/*
 * Supplies the common fields of analytics events and reports button presses together with the live
 * stored under `publicClass`. `TechnicalSupportLog` starts from the fields of `SensorsLogService`
 * and adds those of the live.
 */
import type { LiveRecord } from '@common/records';
import { entranceIpc } from '@foundation/bridge';
import { AnalyticsEventNames } from '@foundation/constants';
import { SensorsLog } from '@foundation/reports';
import { LocalStore } from '@foundation/settings';

export class SensorsLogService extends SensorsLog {
  override getLogOpt(): Record<string, unknown> {
    return { c_user_id: entranceIpc.getUnionid(), page_module: 'PC端', l_program: 'PCclient' };
  }
}

/** Presses on the footer of the live list, told with the live that the user entered last. */
export class TechnicalSupportLog {
  private options: object | null = null;

  constructor(private readonly sensorsLog: SensorsLogService) {}

  /** Null until a live has been entered. */
  getLogOpt(): object | null {
    const live = LocalStore.getRecord<LiveRecord>('publicClass');
    if (!live) return null;
    // The spread has to come first: the live's `user_id` and the page module given here replace
    // the general values of the same name.
    return {
      ...this.sensorsLog.getLogOpt(),
      class_id: live.alive_id,
      app_id: live.app_id,
      c_user_id: live.user_id,
      page_module: 'PC客户端',
      l_program: 'PCclient',
      page_id: 'C#pcclient#alive#live_list_page',
      page_path: 'C端#PCclient#直播#直播列表页',
      page_name: '直播列表页',
    };
  }

  sentLog(extra: object = {}): void {
    // Analytics must not disturb the press itself, so an error ends in a warning.
    try {
      const options = this.options ?? this.getLogOpt();
      // Without a stored live the press is dropped, not queued.
      if (!options) return;
      this.options ??= { ...options, ...extra };
      window.sensors?.track(AnalyticsEventNames.CLICK_BUTTON, this.options);
    } catch (error) {
      console.warn('An analytics event was lost', error);
    }
  }
}
