/*
 * Sends button presses and popup views in a live to the analytics log. `click` and `view` build a
 * payload around the kind of live and pass it to the inherited `sentLog`, and the answer to a
 * take-over goes through `click`, so it counts as a button press. The stores are read anew at each
 * call, so a change of live or user needs no new instance.
 */
import { AnalyticsEventNames } from '@foundation/constants/analytics-events';
import { SensorsLog } from '@foundation/reports';
import { me, ownLive } from '../api';
import { usePublicClassStore } from '../../store';

function kindOfLive(): object {
  const { isDaviv } = usePublicClassStore();
  return { current_role: isDaviv ? '主播' : '讲师', cmm2: isDaviv ? 'duvo' : 'zuzu' };
}

/** A teacher's answer when his account is in the room twice. */
const TAKE_OVER_ANSWERS = {
  confirm: '确认-单讲师抢播',
  cancel: '取消-单讲师抢播',
  retry: '重试-单讲师抢播',
  leave: '返回列表-单讲师抢播',
} as const;
const TAKE_OVER_TYPE = 3;

/** `sensorsLogService`: what people do in the live. */
export class LiveAnalytics extends SensorsLog {
  /** `page_button`: the button's text. */
  click(page_button: string, extra: object = {}): void {
    // `extra` is spread last: a key it shares with the others, such as `page_button`, replaces
    // their value.
    this.sentLog(AnalyticsEventNames.CLICK_BUTTON, { ...kindOfLive(), page_button, ...extra });
  }

  answerTakeOver(answer: keyof typeof TAKE_OVER_ANSWERS, isLive: boolean): void {
    this.click(TAKE_OVER_ANSWERS[answer], { type: TAKE_OVER_TYPE, cmm1: isLive ? '直播中' : '不在直播' });
  }

  /** A popup has opened or closed. */
  view(extra: object): void {
    this.sentLog(AnalyticsEventNames.VIEW_POPUP, { ...kindOfLive(), ...extra });
  }

  protected override getLogOpt(): object {
    const { alive_id, app_id } = ownLive();
    const { user_id } = me();
    return {
      class_id: alive_id,
      app_id,
      c_user_id: user_id,
      union_id: user_id,
      resource_id: alive_id,
      current_role: '老师',
      page_module: 'PC客户端',
      page_submodule: '公开课',
      page_name: '直播间页面',
      page_id: 'C#pcclient#alive#alive_room',
      l_program: 'PCclient',
      page_path: 'C端#PCclient#直播#直播间页面',
    };
  }
}
