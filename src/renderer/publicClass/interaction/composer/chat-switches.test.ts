// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia';
import { expect, test } from 'vitest';
import { createPage } from '@foundation/services';
import { enterView, refusal, setPageStage } from '@foundation/testing/page-stage';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { publicClassIpc } from '../../bridge';
import type { ImEvents } from '../../services/contract';
import { useRoomModule } from '../../store';
import { useChatSwitches } from './use-chat-switches';

const FORBIDDEN = '/_alive/client/forbidden';

test.each([
  ['reaches the server, then everybody', false, false, ['1'], ['forbidTalk', 'notice'], true],
  ['is taken back when nobody can be told', false, true, ['1', '0'], [], false],
  ['that the server refuses changes nothing', true, false, ['1'], [], false],
])('a switch %s', async (_what, isRefused, isCut, stored, expected, isOn) => {
  const answer = () => {
    if (isRefused) throw refusal(5, 'Not yours');
  };
  const stage = setPageStage({ [FORBIDDEN]: answer }, { settings: { real_user_id: 'u_me' } });
  setActivePinia(createPinia());
  useRoomModule().setRoomInfo({ forbid_talk: 0 });
  const told: string[] = [];
  const im = Object.assign(new TinyEventEmitter<ImEvents>(), {
    async sendSysIm({ system_action }: { system_action: string }) {
      if (isCut) throw new Error('No network');
      told.push(system_action);
      im.emit('change_forbid_talk', 1);
    },
    sendNormalIm: async () => void told.push('notice'),
  });
  const services = { quorvoTim: im, sensorsLogService: { click() {} }, quorvoErrorReport: { report() {} } };
  const view = enterView(useChatSwitches, createPage({ ipc: publicClassIpc, services: services as never }));
  await view.toggle('forbid_talk');
  expect(stage.asked(FORBIDDEN).map((fields) => fields['buz_data[action]'])).toEqual(stored);
  expect(told).toEqual(expected);
  expect([view.isOn('forbid_talk'), view.isBarred('can_record')]).toEqual([isOn, isOn]);
  view.leave();
});
