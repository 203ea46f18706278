// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ref } from 'vue';
import { BigClassIpc } from '@classroom/bridge';
import { ImCustomMsgKinds as Kinds, SwitchStatus, type ShareOrder } from '@classroom/constants';
import {
  useClassGlobalModule,
  usePersonalInfoModule,
  useScreenShareMemberModule,
  useScreenShareModule,
  useUsersModule,
} from '@classroom/store';
import type { MemberRecord, RoleCode } from '@common/records';
import { createPage } from '@foundation/services';
import { enterView, setPageStage, type PageStage } from '@foundation/testing/page-stage';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { CAPTURED } from '@platform/av-engine/constants';
import { loudest, stripKey } from './own-screen/use-operate-bar';
import { pictureBox, positionIn } from './use-remote-help';
import { useScreenCapture } from './use-screen-capture';

const questions = vi.hoisted(() => ({ answer: true, asked: [] as { message?: string }[] }));
vi.mock('@foundation/ui', async (original) => ({
  ...(await original<object>()),
  isConfirmed: (question: { message?: string }) => {
    questions.asked.push(question);
    return Promise.resolve(questions.answer);
  },
}));

const SOURCES = [{ sourceId: '1' }, { sourceId: '7' }];
const KIND = Kinds.SCREEN_SHARE_MSG;
const flush = () => vi.advanceTimersByTimeAsync(0);

class Engine extends TinyEventEmitter<Record<string, any[]>> {
  readonly screens = this;
  screenName = '';
  commands: [number, string][] = [];
  onStartScreenCapture = () => Promise.resolve(SOURCES);
  onSelectScreenCapture(id: string) {
    this.screenName = id;
    return true;
  }
  stopScreenCapture = () => void (this.screenName = '');
  sendCustomCmdMsg = (id: number, text: string) => this.commands.push([id, text]);
  startRemoteSubStreamView = vi.fn();
  stopRemoteSubStreamView = vi.fn();
  setRemoteSubStreamViewFillMode() {}
  switchAnchorRole() {}
  switchAudienceRole() {}
}

class Messages extends TinyEventEmitter<Record<string, any[]>> {
  sent: { data: ShareOrder; userId?: string }[] = [];
  outcome: 'Success' | 'Fail' = 'Success';
  sentCustomMsg(message: { type: number; data: ShareOrder; userId?: string }) {
    this.sent.push({ data: message.data, userId: message.userId });
    queueMicrotask(() => this.emit(`sendCustom${this.outcome}-${message.type}`, message));
  }
}

let stage: PageStage;
let engine: Engine;
let messages: Messages;
let leave: () => void;

function enter(ownId: string, role: RoleCode, sharer = '') {
  engine = new Engine();
  messages = new Messages();
  const member = (user_id: string, fields: Partial<MemberRecord> = {}) =>
    ({ user_id, user_name: user_id, role: 1, is_assistant: 0, is_online: 1, ...fields }) as MemberRecord;
  const list = [
    member('t', { role: 0 }),
    member('b', { role: 0 }),
    member('s1'),
    member('s2'),
    member('s3', { terminal_type: 3 }),
  ];
  useUsersModule().commit('initUsers', Object.fromEntries(list.map((one) => [one.user_id, one])));
  usePersonalInfoModule().initUserInfo({ ...member(ownId), role });
  const answers = { getSingleScreenShareDetail: vi.fn().mockResolvedValue({ controller_id: sharer }) };
  const record = vi.fn().mockResolvedValue({});
  const getMultiScreenShareDetail = vi.fn().mockResolvedValue({ puppet_id: ownId });
  const services = {
    quorvoTrtc: engine,
    quorvoMsg: messages,
    quorvoTim: new TinyEventEmitter<{ connection: [boolean] }>(),
    remoteControl: { sendToRobot: vi.fn() },
    ToolService: {
      ...answers,
      getMultiScreenShareDetail,
      setSingleScreenShare: record,
      setMultiScreenShareDetail: record,
    },
  };
  const events = {
    startScreenCapture: vi.fn(),
    stopScreenCapture() {},
    showHelper() {},
    shareFailedTip() {},
    preHandle() {},
  };
  const view = ref(document.createElement('div'));
  const page = createPage({ ipc: new BigClassIpc(), services: services as never });
  const shown = enterView(() => useScreenCapture(view, events), page);
  leave = shown.leave;
  return { ...shown, services, events, view };
}

const receive = (
  action: ShareOrder['action'],
  content: ShareOrder['content'],
  config?: ShareOrder['config'],
) => messages.emit(`getCustomMsg-${KIND}`, { data: { action, content, config } });
const choose = async (selectScreenId = '7') => {
  stage.shell.receive('confirm-share', [{ selectScreenId, isShareSound: false, tabType: 'screen' }]);
  await flush();
};
const opened = () => stage.shell.sent.filter(({ channel }) => channel === 'bigClassDisplayWindow').length;

beforeEach(() => {
  vi.useFakeTimers();
  setActivePinia(createPinia());
  questions.asked.length = 0;
  questions.answer = true;
  const settings = { currentWindowIds: { bigClassScreenShareWindowSelect: 4 } };
  stage = setPageStage({}, { answers: { windowInfo: () => false }, settings });
});
afterEach(() => {
  leave();
  vi.useRealTimers();
});

test('a student shares in his turn what he really chose, and stops when it is over', async () => {
  enter('s1', 1);
  const share = useScreenShareModule();
  receive('launch', { controllerId: 't' }, { processor: ['s1'] });
  expect(opened()).toBe(1);
  await choose();
  expect(engine.screenName).toBe('');

  receive('switch', { controllerId: 't', puppetId: 's1', prePuppetId: '' });
  await flush();
  expect(engine.screenName).toBe('7');
  expect(messages.sent).toEqual([]);
  engine.emit('on-screen-capture-started', CAPTURED.window);
  await flush();
  expect(messages.sent[0]).toMatchObject({
    userId: undefined,
    data: { action: 'response', content: { puppetId: 's1', selectTabType: 'window', isAllowControl: false } },
  });
  expect(share.getIsSelfScreenSharing).toBe(true);

  receive('switch', { controllerId: 't', puppetId: 's2', prePuppetId: 's1' });
  expect([engine.screenName, share.currentScreenSharingUser.isSharing]).toEqual(['', false]);
});

test.each([true, false])(
  'a whole screen can be worked where the machine allows it: %s',
  async (isPossible) => {
    stage = setPageStage({}, { answers: { windowInfo: () => false, canBeControlled: () => isPossible } });
    enter('s1', 1);
    receive('switch', { controllerId: 't', puppetId: 's1' });
    await choose();
    engine.emit('on-screen-capture-started', CAPTURED.screen);
    await flush();
    expect(messages.sent[0]?.data.content).toMatchObject({
      selectTabType: 'screen',
      isAllowControl: isPossible,
    });
  },
);

test('who declined is asked again only by a new invitation', async () => {
  enter('s1', 1);
  const turn = { controllerId: 't', puppetId: 's1', prePuppetId: '' };
  receive('launch', { controllerId: 't' }, { processor: ['s1'] });
  stage.shell.receive('reject-share', [{}]);
  receive('switch', turn);
  await flush();
  const content = { newCurrentSwitchStatus: SwitchStatus.disagree };
  expect(messages.sent).toMatchObject([{ userId: 't', data: { content } }]);
  expect(opened()).toBe(1);
  receive('switch', { ...turn, reSelect: true });
  expect(opened()).toBe(2);
});

test('a status bar that was loaded anew learns that a share runs', async () => {
  const { events } = enter('s1', 1);
  const announce = () => stage.shell.receive('screen-share-status-bar-initialized', [{}]);
  announce();
  expect(events.startScreenCapture).not.toHaveBeenCalled();
  receive('switch', { controllerId: 't', puppetId: 's1' });
  await choose();
  engine.emit('on-screen-capture-started', CAPTURED.screen);
  await flush();
  announce();
  expect(events.startScreenCapture.mock.calls).toEqual([['multi'], ['multi']]);
});

test('who gives up without a screen to share is not waited for, and can be asked again', () => {
  const { giveUp } = enter('s1', 1);
  receive('launch', { controllerId: 't' }, { processor: ['s1'] });
  giveUp();
  expect([messages.sent, useScreenShareModule().multiShareFirstConfirm]).toEqual([[], null]);
  receive('switch', { controllerId: 't', puppetId: 's1' });
  giveUp();
  expect(messages.sent).toMatchObject([
    { userId: 't', data: { content: { newCurrentSwitchStatus: SwitchStatus.disagree } } },
  ]);
});

test('a choice made in one share captures nothing in the next', async () => {
  enter('s1', 1);
  receive('launch', { controllerId: 't' }, { processor: ['s1'] });
  await choose();
  // The end of the first share was missed.
  receive('launch', { controllerId: 't' }, { processor: ['s1'] });
  receive('switch', { controllerId: 't', puppetId: 's1' });
  await flush();
  expect([engine.screenName, opened()]).toEqual(['', 3]);
});

test('pressing "confirm" twice asks for nothing again', async () => {
  enter('s1', 1);
  receive('switch', { controllerId: 't', puppetId: 's1' });
  await choose();
  await choose();
  engine.emit('on-screen-capture-started', CAPTURED.screen);
  await flush();
  expect([opened(), messages.sent.length]).toEqual([1, 1]);
});

test('an agreement that could not be sent is asked for again', async () => {
  enter('s1', 1);
  receive('switch', { controllerId: 't', puppetId: 's1' });
  await choose();
  messages.outcome = 'Fail';
  engine.emit('on-screen-capture-started', CAPTURED.screen);
  await flush();
  expect([engine.screenName, opened()]).toEqual(['', 2]);
});

test.each([
  ['ended his share', 's1', SwitchStatus.quit],
  ['declined', 's1', SwitchStatus.disagree],
  ['ended a share that has gone on', 's2', undefined],
])('who %s without a connection tells it afterwards', async (_what, puppet_id, told) => {
  const { services } = enter('s1', 1);
  receive('switch', { controllerId: 't', puppetId: 's1' });
  if (told !== SwitchStatus.disagree) {
    await choose();
    engine.emit('on-screen-capture-started', CAPTURED.screen);
    await flush();
  }
  messages.outcome = 'Fail';
  stage.shell.receive(told === SwitchStatus.disagree ? 'reject-share' : 'quit-screen-share', [{}]);
  await flush();
  messages.outcome = 'Success';
  messages.sent.length = 0;
  services.ToolService.getMultiScreenShareDetail.mockResolvedValue({ puppet_id });
  for (const _time of [1, 2]) {
    services.quorvoTim.emit('connection', true);
    await flush();
  }
  expect(messages.sent.map(({ data }) => data.content?.newCurrentSwitchStatus)).toEqual(told ? [told] : []);
});

test('only the controller of the running share ends it', () => {
  enter('s1', 1);
  const share = useScreenShareModule();
  receive('launch', { controllerId: 'a1' }, { processor: [] });
  receive('quit', { controllerId: 't' });
  expect(share.getIsMultiShare).toBe(true);
  receive('quit', { controllerId: 'a1' });
  expect(share.getIsMultiShare).toBe(false);
  share.commit('setScreenSharingType', 'single');
  receive('quit', { controllerId: 'a1' });
  expect(share.getIsSingleShare).toBe(true);
});

test('a class that ends at once ends the own capture with it', async () => {
  const { showScreenCaptureDialog } = enter('t', 0);
  showScreenCaptureDialog('single', 'LeftBar');
  await choose();
  engine.emit('on-screen-capture-started', CAPTURED.screen);
  await flush();
  leave();
  expect([engine.screenName, useScreenShareModule().getIsOpenScreenCapture]).toEqual(['', false]);
});

test('a class that ends while a screen is being chosen leaves neither the choice nor its mask', () => {
  const { showScreenCaptureDialog } = enter('t', 0);
  showScreenCaptureDialog('single', 'LeftBar');
  expect(useClassGlobalModule().globalMaskShow).toBe(true);
  leave();
  expect(useClassGlobalModule().globalMaskShow).toBe(false);
  expect(stage.shell.sent.at(-1)?.channel).toBe('window-select-hide');
});

test('a choice that was closed does not come back when its window is loaded anew', () => {
  const { showScreenCaptureDialog } = enter('t', 0);
  showScreenCaptureDialog('single', 'LeftBar');
  stage.shell.receive('window-select-hide');
  stage.shell.receive('window-select-show');
  expect(useClassGlobalModule().globalMaskShow).toBe(false);
});

test.each([
  ['still to answer', 'pending', 1, []],
  ['sharing', 'fulfilled', 0, [SwitchStatus.quit]],
] as const)(
  'who comes back %s in a share of several, each time',
  async (_what, switchStatus, asked, answers) => {
    enter('s1', 1);
    const stored = { isMultiShare: true, controllerId: 't', puppetId: 's1', isAllowControl: false } as const;
    for (const times of [1, 2]) {
      useScreenShareModule().initScreenSharing({
        ...stored,
        screenType: 'screen',
        switchStatus,
        perspectiveFollow: true,
      });
      await flush();
      expect(opened()).toBe(asked * times);
      const statuses = messages.sent.map(({ data }) => data.content?.newCurrentSwitchStatus);
      expect(statuses).toEqual(Array.from({ length: times }, () => answers).flat());
    }
  },
);

test.each([
  ['has ended meanwhile', 0, false],
  ['goes on', 2, true],
] as const)('who enters a share that %s', async (_what, is_multi_share, isShown) => {
  const { services } = enter('s1', 1);
  services.ToolService.getMultiScreenShareDetail.mockResolvedValue({ is_multi_share });
  const stored = { isMultiShare: true, controllerId: 't', puppetId: 's2', isAllowControl: false } as const;
  const state = { screenType: 'screen', switchStatus: 'fulfilled', perspectiveFollow: true } as const;
  useScreenShareModule().initScreenSharing({ ...stored, ...state });
  await vi.advanceTimersByTimeAsync(3000);
  expect(useScreenShareModule().getIsMultiShare).toBe(isShown);
});

test('a capture that ends before the class is told of it begins no share', async () => {
  enter('s1', 1);
  receive('switch', { controllerId: 't', puppetId: 's1' });
  await choose();
  engine.emit('on-screen-capture-started', CAPTURED.screen);
  engine.emit('on-screen-capture-stopped', 0);
  await flush();
  const statuses = messages.sent.map(({ data }) => data.content?.newCurrentSwitchStatus);
  expect(statuses).toEqual([SwitchStatus.fulfilled, SwitchStatus.quit]);
  expect(useScreenShareModule().currentScreenSharingUser.isSharing).toBe(false);
});

test('who is taken off the list shares no longer, whoever is next', async () => {
  enter('s1', 1);
  receive('switch', { controllerId: 't', puppetId: 's1' });
  await choose();
  engine.emit('on-screen-capture-started', CAPTURED.screen);
  await flush();
  receive('remove', { userId: 's2' });
  expect(engine.screenName).toBe('7');
  receive('remove', { userId: 's1' });
  expect(engine.screenName).toBe('');
});

test('who leaves the podium goes on sharing', async () => {
  enter('s1', 1);
  const self = usePersonalInfoModule();
  self.commit('SYNC_SELF_STATE', { stateType: 'on_platform', flag: 1 });
  receive('switch', { controllerId: 't', puppetId: 's1' });
  await choose();
  engine.emit('on-screen-capture-started', CAPTURED.screen);
  await flush();
  const takeAnchorRole = vi.spyOn(engine, 'switchAnchorRole');
  self.commit('SYNC_SELF_STATE', { stateType: 'on_platform', flag: 0 });
  await flush();
  expect(takeAnchorRole).toHaveBeenCalledOnce();
});

test('only the student whose turn it is can answer', () => {
  enter('s2', 1);
  const share = useScreenShareModule();
  receive('switch', { controllerId: 't', puppetId: 's1' });
  receive('response', { puppetId: 's3', newCurrentSwitchStatus: SwitchStatus.fulfilled });
  expect([share.getCurrentSharingUserId, share.getCurrentSwitchStatus]).toEqual(['s1', SwitchStatus.pending]);
  receive('response', { puppetId: 's1', newCurrentSwitchStatus: SwitchStatus.fulfilled });
  expect(share.getCurrentSwitchStatus).toBe(SwitchStatus.fulfilled);
});

test('the teacher turns to the next student when one is removed or does not answer, and ends with the last', async () => {
  const { selection } = enter('t', 0);
  const share = useScreenShareModule();
  const chosen = useScreenShareMemberModule();
  chosen.commit('setCheckedMemberIds', ['s1', 's2', 's3']);
  messages.emit(`sendCustomSuccess-${KIND}`, { data: { action: 'launch', content: { controllerId: 't' } } });
  selection.selectUser('s2');
  await flush();
  await selection.dismiss('s2');
  await flush();
  // Phones can't share: nobody waits for their answer.
  expect([share.getCurrentSharingUserId, share.getCurrentSwitchStatus]).toEqual([
    's3',
    SwitchStatus.rejected,
  ]);
  selection.selectUser('s1');
  await flush();
  await vi.advanceTimersByTimeAsync(180_000);
  expect(share.getCurrentSharingUserId).toBe('s3');
  // Students who are added later don't make the one who shares late.
  selection.selectUser('s1');
  await flush();
  receive('response', { puppetId: 's1', newCurrentSwitchStatus: SwitchStatus.fulfilled });
  messages.emit(`sendCustomSuccess-${KIND}`, { data: { action: 'launch', content: { controllerId: 't' } } });
  await vi.advanceTimersByTimeAsync(180_000);
  expect(share.getCurrentSharingUserId).toBe('s1');
  await selection.dismiss('s3');
  await selection.dismiss('s1');
  await flush();
  expect([share.getIsMultiShare, messages.sent.some(({ data }) => data.action === 'quit')]).toEqual([
    false,
    true,
  ]);
});

test('a student who is pressed twice is asked once', async () => {
  const { selection } = enter('t', 0);
  messages.emit(`sendCustomSuccess-${KIND}`, { data: { action: 'launch', content: { controllerId: 't' } } });
  const press = (userId: string) => selection.selectUser(userId);
  ['s1', 's1', 's2'].forEach(press);
  await flush();
  press('s1');
  expect(messages.sent.map(({ data }) => data.content?.puppetId)).toEqual(['s1', 's2', 's1']);
});

test('a teacher hears only of the watched window that it is minimised', () => {
  enter('t', 0);
  receive('launch', { controllerId: 'a1' });
  receive('switch', { controllerId: 'a1', puppetId: 's1' });
  const isPaused = (puppetId: string) => {
    receive('paused', { puppetId, isPaused: true });
    return useScreenShareModule().getIsPaused;
  };
  expect(['s2', 's1'].map(isPaused)).toEqual([false, true]);
});

test.each([
  ['own', 'a1', [[{ controller_id: 'a1', is_multi_share: 0 }]]],
  ["another's", 't', []],
])('who enters clears the record of a share that was cut off: %s', async (_whose, sharer, cleared) => {
  const { services } = enter('a1', 2, sharer);
  await flush();
  expect(services.ToolService.setSingleScreenShare.mock.calls).toEqual(cleared);
});

test.each(['single', 'multi'] as const)(
  'the end of a share (%s) is stored once the server answers',
  async (mode) => {
    const { services, showScreenCaptureDialog } = enter('t', 0);
    const { setSingleScreenShare: store } = services.ToolService;
    const content = { controllerId: 't' };
    if (mode === 'multi') messages.emit(`sendCustomSuccess-${KIND}`, { data: { action: 'launch', content } });
    else {
      showScreenCaptureDialog('single', 'LeftBar');
      await choose();
      engine.emit('on-screen-capture-started', CAPTURED.screen);
      await flush();
    }
    store.mockClear();
    store.mockRejectedValueOnce(new Error('No answer'));
    if (mode === 'multi') messages.emit(`sendCustomSuccess-${KIND}`, { data: { action: 'quit', content } });
    else stage.shell.receive('quit-screen-share');
    await vi.advanceTimersByTimeAsync(60_000);
    const end = [{ controller_id: 't', is_multi_share: 0 }];
    expect(store.mock.calls).toEqual([end, end]);
  },
);

test.each([
  ['nobody', '', true],
  ['somebody who is gone', 's9', true],
  ['a teacher in the class', 't', false],
])('a single share while %s holds the record', async (_who, controller_id, isStarted) => {
  const { services, showScreenCaptureDialog, events } = enter('a1', 2);
  services.ToolService.getSingleScreenShareDetail.mockResolvedValue({ controller_id });
  showScreenCaptureDialog('single', 'LeftBar');
  await choose();
  expect(useScreenShareModule().getIsOpenScreenCapture).toBe(false);
  engine.emit('on-screen-capture-started', CAPTURED.screen);
  await flush();
  expect(useScreenShareModule().getIsSingleShare).toBe(isStarted);
  expect(events.startScreenCapture).toHaveBeenCalledTimes(Number(isStarted));
});

async function shareSingle() {
  const shown = enter('a1', 2);
  shown.showScreenCaptureDialog('single', 'LeftBar');
  await choose();
  engine.emit('on-screen-capture-started', CAPTURED.screen);
  await flush();
  return shown;
}

test.each([
  ['goes on when the record names it', 'a1', 'a1'],
  ['ends when the record names the other', 't', 't'],
])('of two shares at once the own one %s', async (_what, holder, sharer) => {
  const { services } = await shareSingle();
  const share = useScreenShareModule();
  services.ToolService.getSingleScreenShareDetail.mockResolvedValue({ controller_id: holder });
  services.ToolService.setSingleScreenShare.mockClear();
  engine.emit('start-subStream-view', 't');
  await vi.advanceTimersByTimeAsync(1000);
  expect([share.getIsSingleShare, share.getCurrentSharingUserId]).toEqual([true, sharer]);
  expect(engine.screenName).toBe(sharer === 'a1' ? '7' : '');
  expect(services.ToolService.setSingleScreenShare).not.toHaveBeenCalled();
});

test('of a single share and one of several that begin at once the latter goes on, for everybody', async () => {
  const { services } = await shareSingle();
  const share = useScreenShareModule();
  receive('switch', { controllerId: 't', puppetId: 's1' });
  expect([engine.screenName, share.getIsMultiShare, share.getCurrentSharingUserId]).toEqual(['', true, 's1']);
  const record = { controller_id: 'a1', is_multi_share: 0 };
  expect(services.ToolService.setSingleScreenShare).toHaveBeenLastCalledWith(record);

  engine.emit('start-subStream-view', 't');
  await flush();
  expect([share.getIsMultiShare, share.getCurrentSharingUserId]).toEqual([true, 's1']);
  receive('quit', { controllerId: 't' });
  await flush();
  expect([share.getIsSingleShare, share.getCurrentSharingUserId]).toEqual([true, 't']);
});

/** Every order in which the messages of two senders can arrive. */
const merged = <Item>([one, ...ones]: Item[], [other, ...others]: Item[]): Item[][] => {
  if (!one) return [[other!, ...others]];
  if (!other) return [[one, ...ones]];
  return [
    ...merged(ones, [other, ...others]).map((rest) => [one, ...rest]),
    ...merged([one, ...ones], others).map((rest) => [other, ...rest]),
  ];
};
const beginning = (controllerId: string, puppetId: string): ShareOrder[] => [
  { action: 'launch', content: { controllerId }, config: { processor: [puppetId] } },
  { action: 'switch', content: { controllerId, puppetId, prePuppetId: '' } },
];

test.each(['b', 't', 's1', 's2'])(
  'of two who begin a share of several at the same moment one leads for everybody (%s)',
  async (ownId) => {
    const isLeader = ownId === 'b' || ownId === 't';
    for (const orders of merged(beginning('b', 's1'), beginning('t', 's2'))) {
      const { services } = enter(ownId, isLeader ? 0 : 1);
      for (const data of orders) {
        const isOwn = isLeader && data.content?.controllerId === ownId;
        messages.emit(`${isOwn ? 'sendCustomSuccess' : 'getCustomMsg'}-${KIND}`, { data });
      }
      await vi.advanceTimersByTimeAsync(1500);
      const share = useScreenShareModule();
      expect([share.getIsMultiShare, share.getControllerId, share.getCurrentSharingUserId]).toEqual([
        true,
        'b',
        's1',
      ]);
      // Whatever the other one has stored meanwhile.
      if (ownId === 'b') {
        expect(services.ToolService.setMultiScreenShareDetail).toHaveBeenLastCalledWith(
          expect.objectContaining({ controller_id: 'b', puppet_id: 's1', is_multi_share: 2 }),
        );
      }
      leave();
      setActivePinia(createPinia());
    }
  },
);

test('a share whose end was not heard gives way to the one that the server knows', async () => {
  const { services } = enter('s1', 1);
  for (const { action, content, config } of beginning('b', 's2')) receive(action, content, config);
  services.ToolService.getMultiScreenShareDetail.mockResolvedValue({
    is_multi_share: 2,
    controller_id: 't',
    puppet_id: 's1',
  });
  receive('switch', { controllerId: 't', puppetId: 's1' });
  await vi.advanceTimersByTimeAsync(3000);
  const share = useScreenShareModule();
  expect([share.getControllerId, share.getCurrentSharingUserId]).toEqual(['t', 's1']);
});

test('who ends his share sees the one that still runs', async () => {
  const { showScreenCaptureDialog } = enter('a1', 2, 'a1');
  showScreenCaptureDialog('single', 'LeftBar');
  await choose();
  engine.emit('on-screen-capture-started', CAPTURED.screen);
  await flush();
  engine.emit('start-subStream-view', 't');
  await flush();
  stage.shell.receive('quit-screen-share');
  await flush();
  expect(useScreenShareModule().getCurrentSharingUserId).toBe('t');
});

test('a screen that arrives before the record of its sender is shown once he is known', async () => {
  enter('s1', 1);
  const share = useScreenShareModule();
  engine.emit('start-subStream-view', 'a9');
  await flush();
  expect(share.getIsOpenScreenCapture).toBe(false);
  const assistant = { user_id: 'a9', user_name: 'a9', role: 1, is_assistant: 1, is_online: 1 };
  useUsersModule().commit('initUsers', { a9: assistant as MemberRecord });
  await flush();
  expect([share.getIsSingleShare, share.getCurrentSharingUserId]).toEqual([true, 'a9']);
});

test('a choice that is called off shares nothing', async () => {
  const { showScreenCaptureDialog } = enter('t', 0);
  showScreenCaptureDialog('single', 'LeftBar');
  await choose();
  engine.emit('on-screen-capture-cancelled');
  await flush();
  expect([engine.screenName, useScreenShareModule().getIsOpenScreenCapture]).toEqual(['', false]);
});

test('a helper drags on the shared screen: the last place is told before the button is released', async () => {
  const { view } = enter('t', 0);
  receive('launch', { controllerId: 'a1' }, {});
  receive('switch', { controllerId: 'a1', puppetId: 's1' });
  receive('response', {
    puppetId: 's1',
    selectTabType: 'screen',
    isAllowControl: true,
    newCurrentSwitchStatus: 1,
  });
  await flush();
  const at = (type: string, clientX: number) =>
    new PointerEvent(type, { clientX, clientY: 5, button: 0, bubbles: true });
  view.value.dispatchEvent(at('pointerdown', 10));
  for (const x of [11, 12, 13]) window.dispatchEvent(at('pointermove', x));
  window.dispatchEvent(at('pointerup', 13));
  window.dispatchEvent(at('pointermove', 14));
  expect(engine.commands.map(([id]) => id)).toEqual([1, 3, 2]);
});

test('commands are obeyed from teachers alone, for a whole screen alone', async () => {
  const { services } = enter('s1', 1);
  const share = useScreenShareModule();
  receive('switch', { controllerId: 't', puppetId: 's1' });
  share.commit('updateCurrentIsSharing', true);
  const command = (userId: string, puppetId = 's1') =>
    engine.emit('on-recv-custom-cmd-msg', {
      cmdId: 4,
      userId,
      msg: JSON.stringify({ puppetId, remoteData: 1 }),
    });
  command('t');
  command('s2');
  command('t', 's2');
  engine.emit('on-recv-custom-cmd-msg', { cmdId: 4, userId: 't', msg: '{' });
  share.commit('updateCurrentSharingUserSelectTabType', 'window');
  command('t');
  expect(services.remoteControl.sendToRobot.mock.calls).toEqual([[4, 1]]);
});

test('a place on the watched picture is measured without the black edges', () => {
  const box = pictureBox({ left: 100, top: 50, width: 1000, height: 400 }, { width: 1280, height: 640 });
  expect(positionIn(box, 300, 60)).toEqual({ clientX: 100, clientY: 10, video: { width: 800, height: 400 } });
  expect(positionIn(box, 1050, 20)).toMatchObject({ clientX: 800, clientY: 0 });
});

test('the strip of videos and the names of those who talk', () => {
  expect([1, 9, 10, 18].map(stripKey)).toEqual(['1x1', '1x9', '2x5', '2x9']);
  const volumes = [10, 0, 50, 20].map((volume, index) => ({ userId: index ? `u${index}` : '', volume }));
  expect(loudest(volumes, 'me')).toEqual(['u2', 'u3']);
  expect(loudest([{ userId: '', volume: 0 }], 'me')).toEqual(['me']);
});
