// @vitest-environment happy-dom
import { beforeEach, expect, test, vi, type Mock } from 'vitest';
import { nextTick } from 'vue';
import type { ScreenSource } from '@platform/av-engine';
import type { RoomInfo } from '../records';
import { useMulTeachersModule, usePublicClassStore, useStatusBarModule } from '../store';
import { openLive, OWN_ID, teacher } from '../testing/open-live';
import { useModes } from '../views/side-bar/use-modes';
import { isMeeting, isSlide } from './slide-shows';
import { useScreenShare } from './use-screen-share';

const WINDOW = { type: 0, sourceId: 'w1', sourceName: 'Notes' } as ScreenSource;
/** What the services were told, oldest first. */
let told: string[];
let listed: ScreenSource[];
let send: Mock<() => Promise<void>>;
let live: ReturnType<typeof openLive>;

function open({ room, users = [teacher(OWN_ID)] }: { room?: Partial<RoomInfo>; users?: object[] } = {}) {
  const tell = (name: string) => async () => void told.push(name);
  send = vi.fn(async () => {
    const { getUpdateTemplateParam, getCurrentMode } = useStatusBarModule();
    told.push(`template ${getCurrentMode} ${getUpdateTemplateParam.appendStreamId}`);
  });
  live = openLive({
    room,
    users,
    services: {
      quorvoTrtc: { setSystemAudioLoopback() {} },
      layouts: { send },
      stage: {
        refresh: async () => {},
        join: tell('join'),
        quit: tell('quit'),
        devices: { switchCamera: tell('camera') },
      },
      presentation: {
        isInterrupting: () => false,
        comeOnStage: async () => {},
        stepDown: tell('step down'),
        async end() {
          useStatusBarModule().shared = undefined;
          return send().then(
            () => true,
            () => false,
          );
        },
      },
      room: { refreshOnlineUsers: async () => {} },
    },
  });
  told = live.im.told;
  Object.assign(live.av.screen, {
    getSources: () => listed,
    choose: () => void told.push('choose'),
    stop() {
      if (live.av.screen.current.state !== 'none') end(0);
    },
  });
  return live.enter(() => ({ sharing: useScreenShare(), modes: useModes() }));
}

function begin(): void {
  Object.assign(live.av.screen.current, { state: 'started', type: 0, source: WINDOW });
  live.av.screen.emit('started');
}

function end(reason: number): void {
  Object.assign(live.av.screen.current, { state: 'none', source: undefined });
  live.av.screen.emit('stopped', reason);
}

const settle = () => vi.waitFor(() => Promise.resolve()).then(() => new Promise((done) => setTimeout(done)));

beforeEach(() => {
  listed = [WINDOW];
});

test('nobody hears of a share before the browser has asked, nor of one that was called off there', async () => {
  const { sharing } = open();
  await sharing.startScreenShare(WINDOW);
  expect(told).toEqual(['choose']);
  live.av.screen.emit('stopped', 2);
  await settle();
  expect(told).toEqual(['choose']);
  begin();
  await settle();
  expect(told.slice(1)).toEqual(['template camera_screen u_me', 'tipsScreenCapture']);
});

test('a window that has gone is not shared, and the running share goes on', async () => {
  const { sharing } = open();
  begin();
  await settle();
  listed = [];
  told.length = 0;
  await sharing.startScreenShare(WINDOW);
  expect([told, live.av.screen.current.state]).toEqual([[], 'started']);
});

test('when the shared window closes, viewers see the camera; before the live its teacher leaves the stage', async () => {
  open();
  begin();
  await settle();
  told.length = 0;
  end(1);
  await settle();
  expect(told).toEqual(['template camera null', 'step down']);
  expect(useStatusBarModule().selectedScreenId).toBeNull();
});

test('a refused picture ends the share and leaves what viewers see', async () => {
  open();
  usePublicClassStore().lessonState = 1;
  send.mockRejectedValueOnce({ code: 5, msg: 'Not now' });
  begin();
  await settle();
  expect(live.av.screen.current.state).toBe('none');
  expect(useStatusBarModule().getCurrentMode).toBe('camera');
  expect(told).toEqual(['step down']);
});

test('at a round table the screen of another teacher takes the place of the own one, without a picture in between', async () => {
  const share = (userId: string) => [teacher(OWN_ID), teacher(userId, { user_type: 2 })];
  open({ room: { is_round_table_on: 1 }, users: share(OWN_ID) });
  begin();
  await settle();
  told.length = 0;
  useMulTeachersModule().setOnlineUsers(share('u_other'));
  live.im.hear('kickSubStream', { teacherId: 'u_other', timeStamp: 7 });
  await settle();
  expect([live.av.screen.current.state, told]).toEqual(['none', ['kickSubStreamDone']]);
});

test('back to the camera: the share ends once the server has the new picture, and is kept when it refuses', async () => {
  const { modes } = open();
  usePublicClassStore().lessonState = 1;
  begin();
  await settle();
  send.mockRejectedValueOnce({ code: 5, msg: 'Not now' });
  modes.choose('camera');
  await settle();
  expect([useStatusBarModule().uiMode, live.av.screen.current.state]).toEqual(['screen', 'started']);
  told.length = 0;
  modes.choose('camera');
  await settle();
  expect([live.av.screen.current.state, told]).toEqual(['none', ['template camera null', 'step down']]);
});

test('a share that broke off with its client leaves the picture when its teacher is back', async () => {
  const screen = teacher(OWN_ID, { user_type: 2 });
  open({ room: { is_round_table_on: 1 }, users: [teacher(OWN_ID, { on_stage: 0 }), screen] });
  useMulTeachersModule().setOnlineUsers([teacher(OWN_ID), screen]);
  await settle();
  expect(told).toEqual(['template camera null']);
  expect(useStatusBarModule().uiMode).toBe('camera');
});

test('whoever looks on at a round table sees what the viewers see, and switches nothing', async () => {
  const users = [teacher(OWN_ID, { on_stage: 0 }), teacher('u_other')];
  const { modes } = open({ room: { is_round_table_on: 1 }, users });
  useMulTeachersModule().setOnlineUsers([...users, teacher('u_other', { user_type: 2 })]);
  await nextTick();
  modes.choose('board');
  expect(useStatusBarModule().uiMode).toBe('screen');
});

test.each([
  ['Lesson.pptx - PowerPoint', false, true],
  ['Lesson - WPS Office', false, true],
  ['PowerPoint tips - Browser', false, false],
  ['Lesson-Keynote', true, true],
  ['Lesson.pptx - PowerPoint', true, false],
])('window %s on macOS %s: slides %s', (name, isMac, expected) =>
  expect(isSlide(name, isMac)).toBe(expected),
);

test.each([
  ['Weekly-TencentMeeting', true, true],
  ['例会-腾讯会议', true, true],
  ['Window-TencentMeeting', true, false],
  ['-TencentMeeting', true, false],
  ['Weekly-TencentMeeting', false, false],
])('window %s on macOS %s: a meeting without its sound %s', (name, isMac, expected) =>
  expect(isMeeting(name, isMac)).toBe(expected),
);
