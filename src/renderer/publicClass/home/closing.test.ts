// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createPage } from '@foundation/services';
import { enterView, setPageStage, type PageStage } from '@foundation/testing/page-stage';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { publicClassIpc } from '../bridge';
import { usePublicClassStore, useRoomModule } from '../store';
import { useClosing } from './use-closing';

const LIVE = 1;
let stage: PageStage;
let leaveView = () => {};
const quorvoTrtc = new TinyEventEmitter<{ 'on-exit-room': [] }>();
const run = Object.assign(new TinyEventEmitter(), { endForGood: vi.fn(), leave: vi.fn(async () => {}) });
const room = {
  getEndAliveMsg: async () => ({ title: 'Live', total_time: '00:10:00', pv: 15_000, comment_count: 3 }),
};

beforeEach(() => {
  vi.clearAllMocks();
  vi.useFakeTimers();
  stage = setPageStage({}, { settings: { real_user_id: 'me' } });
  setActivePinia(createPinia());
  useRoomModule().setRoomInfo({ push_state: 1 });
  usePublicClassStore().lessonState = LIVE;
});
afterEach(() => {
  leaveView();
  document.body.innerHTML = '';
  vi.useRealTimers();
});

function enter() {
  const services = Object.assign(new TinyEventEmitter(), {
    run,
    room,
    quorvoTrtc,
    quorvoTim: new TinyEventEmitter(),
    quorvoErrorReport: { report: vi.fn() },
    sensorsLogService: { click() {} },
  });
  const view = enterView(useClosing, createPage({ ipc: publicClassIpc, services }));
  leaveView = view.leave;
  return view;
}

const settle = () => vi.advanceTimersByTimeAsync(400);
const sent = (channel: string) => stage.shell.sent.filter((message) => message.channel === channel).length;
async function press(words: string) {
  const button = [...document.querySelectorAll('button')].find(({ textContent }) =>
    textContent.includes(words),
  );
  button!.click();
  await settle();
}

test('an enterprise sees what its live has brought before the window closes', async () => {
  usePublicClassStore().isDaviv = true;
  run.endForGood.mockResolvedValue(true);
  void enter().stop();
  await settle();
  await press('直播无法再次开启');
  expect(document.body.textContent).toContain('1.5万人次');
  expect([sent('hidePublicClass'), sent('closePublicClass')]).toEqual([0, 0]);
  await press('返回直播列表');
  expect(sent('closePublicClass')).toBe(1);
});

test('a live that the server doesn’t end is paused, and the teacher hears of it first', async () => {
  run.endForGood.mockResolvedValue(false);
  void enter().stop();
  await settle();
  await press('直播无法再次开启');
  expect([document.body.textContent.includes('结束直播失败'), sent('hidePublicClass')]).toEqual([true, 0]);
  await press('确');
  expect([run.leave.mock.lastCall, sent('hidePublicClass')]).toEqual([[false], 1]);
});
