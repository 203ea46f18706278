// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia';
import { beforeEach, expect, test, vi, type Mock } from 'vitest';
import { nextTick, shallowReactive } from 'vue';
import { createPage } from '@foundation/services';
import { enterView, setPageStage } from '@foundation/testing/page-stage';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import type { ScreenSource } from '@platform/av-engine';
import { publicClassIpc } from '../bridge';
import type { ScreenShareState } from '../services/contract';
import { useMulTeachersModule, usePublicClassStore, useRoomModule, useStatusBarModule } from '../store';
import { useModes } from '../views/side-bar/use-modes';
import { isMeeting, isSlide } from './slide-shows';
import { useScreenShare } from './use-screen-share';

const WINDOW = { type: 0, sourceId: 'w1', sourceName: 'Notes' } as ScreenSource;
const person = (user_id: string, record = {}) => ({
  user_id,
  user_type: 0,
  role_type: 1,
  on_stage: 1,
  ...record,
});

/** What the services were told, oldest first. */
let told: string[];
let listed: ScreenSource[];
let updateTemplate: Mock<() => Promise<void>>;
let screen: TinyEventEmitter<Record<string, unknown[]>> & {
  current: ScreenShareState;
  choose(): void;
  stop(): void;
};
let tim: TinyEventEmitter<Record<string, unknown[]>>;

function open() {
  const tell = (name: string) => async () => void told.push(name);
  const current = shallowReactive<ScreenShareState>({ state: 'none' });
  screen = Object.assign(new TinyEventEmitter<Record<string, unknown[]>>(), {
    current,
    getSources: () => listed,
    choose: () => void told.push('choose'),
    stop() {
      if (current.state !== 'none') end(0);
    },
  });
  tim = Object.assign(new TinyEventEmitter<Record<string, unknown[]>>(), {
    sendStatusSyncMsg: async (kind: string) => void told.push(kind),
    sendSysIm: async ({ system_action }: { system_action: string }) => void told.push(system_action),
  });
  updateTemplate = vi.fn(async () => {
    const { getUpdateTemplateParam, getCurrentMode } = useStatusBarModule();
    told.push(`template ${getCurrentMode} ${getUpdateTemplateParam.appendStreamId}`);
  });
  const services = {
    quorvoTrtc: Object.assign(new TinyEventEmitter(), { screen, setSystemAudioLoopback: () => {} }),
    quorvoTim: tim,
    run: { updateTemplate },
    stage: {
      refresh: async () => {},
      join: tell('join'),
      quit: tell('quit'),
      devices: { switchCamera: tell('camera') },
    },
    presentation: {
      isInterrupting: () => false,
      comeOnStage: async () => {},
      async end() {
        useStatusBarModule().updateMixin('camera');
        return updateTemplate().then(
          () => true,
          () => false,
        );
      },
    },
    room: { deActiveCourseware: tell('no courseware'), deActiveUsingWhiteboard: tell('no board') },
    sensorsLogService: { click: () => {} },
    quorvoErrorReport: { report: () => {} },
  };
  return enterView(
    () => ({ sharing: useScreenShare(), modes: useModes() }),
    createPage({ ipc: publicClassIpc, services }),
  );
}

function begin(): void {
  Object.assign(screen.current, { state: 'started', type: 0, source: WINDOW });
  screen.emit('started');
}

function end(reason: number): void {
  Object.assign(screen.current, { state: 'none', source: undefined });
  screen.emit('stopped', reason);
}

const settle = () => vi.waitFor(() => Promise.resolve()).then(() => new Promise((done) => setTimeout(done)));

beforeEach(() => {
  setPageStage({}, { settings: { real_user_id: 'u_me' } });
  setActivePinia(createPinia());
  useRoomModule().setRoomInfo({ user_id: 'u_me', is_round_table_on: 0 });
  useMulTeachersModule().setOnlineUsers([person('u_me')]);
  told = [];
  listed = [WINDOW];
});

test('nobody hears of a share before the browser has asked, nor of one that was called off there', async () => {
  const { sharing } = open();
  await sharing.startScreenShare(WINDOW);
  expect(told).toEqual(['choose']);
  screen.emit('stopped', 2);
  await settle();
  expect(told).toEqual(['choose']);
  begin();
  await settle();
  expect(told.slice(1)).toEqual([
    'template camera_screen u_me',
    'tipsScreenCapture',
    'no courseware',
    'no board',
  ]);
});

test('a window that has gone is not shared, and the running share goes on', async () => {
  const { sharing } = open();
  begin();
  await settle();
  listed = [];
  told = [];
  await sharing.startScreenShare(WINDOW);
  expect([told, screen.current.state]).toEqual([[], 'started']);
});

test('when the shared window closes, viewers see the camera; before the live its teacher leaves the stage', async () => {
  open();
  begin();
  await settle();
  told = [];
  end(1);
  await settle();
  expect(told).toEqual(['template camera null', 'quit']);
  expect(useStatusBarModule().selectedScreenId).toBeNull();
});

test('a refused picture ends the share and leaves what viewers see', async () => {
  open();
  usePublicClassStore().lessonState = 1;
  updateTemplate.mockRejectedValueOnce({ code: 5, msg: 'Not now' });
  begin();
  await settle();
  expect(screen.current.state).toBe('none');
  expect(useStatusBarModule().getCurrentMode).toBe('camera');
  expect(told).toEqual([]);
});

test('at a round table the screen of another teacher takes the place of the own one, without a picture in between', async () => {
  useRoomModule().setRoomInfo({ user_id: 'u_me', is_round_table_on: 1 });
  open();
  begin();
  await settle();
  told = [];
  tim.emit('kickSubStream', { teacherId: 'u_other', timeStamp: 7 });
  await settle();
  expect([screen.current.state, told]).toEqual(['none', ['kickSubStreamDone']]);
});

test('back to the camera: the share ends once the server has the new picture, and is kept when it refuses', async () => {
  const { modes } = open();
  usePublicClassStore().lessonState = 1;
  begin();
  await settle();
  updateTemplate.mockRejectedValueOnce({ code: 5, msg: 'Not now' });
  modes.choose('camera');
  await settle();
  expect([useStatusBarModule().uiMode, screen.current.state]).toEqual(['screen', 'started']);
  told = [];
  modes.choose('camera');
  await settle();
  expect([screen.current.state, told]).toEqual(['none', ['template camera null']]);
});

test('a share that broke off with its client leaves the picture when its teacher is back', async () => {
  useRoomModule().setRoomInfo({ user_id: 'u_me', is_round_table_on: 1 });
  const teachers = useMulTeachersModule();
  const screen = person('u_me', { user_type: 2 });
  teachers.setOnlineUsers([person('u_me', { on_stage: 0 }), screen]);
  open();
  teachers.setOnlineUsers([person('u_me'), screen]);
  await settle();
  expect(told).toEqual(['template camera null']);
  expect(useStatusBarModule().uiMode).toBe('camera');
});

test('whoever looks on at a round table sees what the viewers see, and switches nothing', async () => {
  useRoomModule().setRoomInfo({ user_id: 'u_me', is_round_table_on: 1 });
  const teachers = useMulTeachersModule();
  teachers.setOnlineUsers([person('u_me', { on_stage: 0 }), person('u_other')]);
  const { modes } = open();
  teachers.setOnlineUsers([...teachers.onlineUsers, person('u_other', { user_type: 2 })]);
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
