// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { nextTick, reactive } from 'vue';
import { DEFAULT_FILE } from '@foundation/board';
import { refusal, setPageStage, type Answers } from '@foundation/testing/page-stage';
import { isConfirmed } from '@foundation/ui/overlays/confirm';
import { toast } from '@foundation/ui/toast/toast';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { MixModes } from '../../constants/streams';
import { useMulTeachersModule, usePublicClassStore, useRoomModule, useStatusBarModule } from '../../store';
import type { ImEvents, LiveBoardEvents } from '../contract';
import { roomService } from '../room/room-service';
import { LivePresentation } from './presentation';

vi.mock('@foundation/ui/overlays/confirm', () => ({ isConfirmed: vi.fn() }));
vi.mock('@foundation/ui/toast/toast', () => ({
  toast: { error: vi.fn(), info: vi.fn(), success: vi.fn() },
}));

const LIVE = '/_live_client_sever/_live_client/';
const USE = `${LIVE}whiteboard/update_using_whiteboard`;
const me = { user_id: 'u_me', user_type: 0, role_type: 0, on_stage: 1 };
const other = { user_id: 'u_other', user_type: 0, role_type: 1, on_stage: 1 };

let use: { active: number; active_page: number; user_id: string; username: string };
let done: string[];
let presentation: LivePresentation;
let board: ReturnType<typeof fakeBoard>;
let isNoticeLost: boolean;
let im: TinyEventEmitter<ImEvents>;

function fakeBoard() {
  const shown = reactive({
    fileId: DEFAULT_FILE,
    pages: ['#DEFAULT', '2#DEFAULT', '3#DEFAULT'],
    index: 0,
    step: 0,
    stepCount: 1,
  });
  return Object.assign(new TinyEventEmitter<LiveBoardEvents>(), {
    shown,
    board: { nextStep: () => done.push('step'), prevStep: () => done.push('step back') },
    has: async () => true,
    showPage(fileId: string, index: number) {
      done.push(`page ${index + 1}`);
      Object.assign(shown, { fileId, index });
    },
  });
}

function open({ users = [me], answers = {} }: { users?: object[]; answers?: Answers } = {}): void {
  done = [];
  isNoticeLost = false;
  use = { active: 0, active_page: 0, user_id: '', username: '' };
  setPageStage(
    {
      [`${LIVE}whiteboard/using_whiteboard`]: () => use,
      [USE](fields) {
        done.push(`server ${fields.active_page}`);
        use = {
          active: Number(fields.active),
          active_page: Number(fields.active_page),
          user_id: 'u_me',
          username: '',
        };
      },
      ...answers,
    },
    { settings: { real_user_id: 'u_me', publicClass: '{"alive_id":"l_1","app_id":"shop"}' } },
  );
  setActivePinia(createPinia());
  useRoomModule().setRoomInfo({ user_id: 'u_me', alive_id: 'l_1' });
  useMulTeachersModule().setOnlineUsers(users);
  useStatusBarModule().uiMode = 'board';
  board = fakeBoard();
  im = new TinyEventEmitter<ImEvents>();
  const screen = {
    current: { state: 'started' },
    stop: () => done.push(`share ends in ${useStatusBarModule().mixin}`),
  };
  presentation = new LivePresentation({
    room: roomService,
    board,
    quorvoTrtc: { screen },
    quorvoTim: Object.assign(im, {
      sendStatusSyncMsg: async (kind: string) => void done.push(kind),
      async sendSysIm() {
        if (isNoticeLost) throw new Error('lost');
        done.push('notice');
      },
    }),
    run: { updateTemplate: async () => void done.push('picture') },
    stage: {
      join: async () => void done.push('join'),
      quit: async () => void done.push('quit'),
      refresh: async () => {},
    },
  } as never);
}

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  vi.clearAllMocks();
});

test('a page is shown when the server knows of it, then viewers get its picture; a share ends after that', async () => {
  open();
  await presentation.showWhiteboard(1);
  expect(done).toEqual([
    'join',
    'server 2',
    'page 2',
    `share ends in ${MixModes.camera_board}`,
    'picture',
    'switchBoardIndex',
  ]);
  expect(toast.success).toHaveBeenCalledOnce();
});

test('a refused page leaves picture and share as they are', async () => {
  open({
    answers: {
      [USE]: () => {
        throw refusal(5, 'Not now');
      },
    },
  });
  await presentation.showWhiteboard(1);
  expect([done, useStatusBarModule().mixin]).toEqual([['join'], MixModes.camera]);
  expect(toast.error).toHaveBeenCalledExactlyOnceWith('Not now');
});

test('another teacher is interrupted only when that is wanted, and only when he is told', async () => {
  open({ users: [{ ...me, on_stage: 0 }, other] });
  vi.mocked(isConfirmed).mockResolvedValueOnce(false);
  await presentation.showWhiteboard(0);
  expect(done).toEqual([]);

  vi.mocked(isConfirmed).mockResolvedValue(true);
  isNoticeLost = true;
  await presentation.showWhiteboard(0);
  expect(done).toEqual(['join', 'quit']);

  isNoticeLost = false;
  await presentation.showWhiteboard(0);
  expect(done.slice(2)).toEqual(expect.arrayContaining(['join', 'notice', 'server 1', 'picture']));
});

test.each([
  ['goes on', { ...me, on_stage: 0 }, MixModes.camera_board, []],
  ['is over once somebody else presents', other, MixModes.camera, ['server 0']],
])('what the client showed when it broke off %s', async (_what, user, mixin, told) => {
  open({ users: [user] });
  use = { active: 1, active_page: 1, user_id: 'u_me', username: '' };
  im.emit('txIm-enter-room');
  await vi.advanceTimersByTimeAsync(0);
  expect([useStatusBarModule().mixin, done]).toEqual([mixin, told]);
});

test('slides play their steps before they turn; a step that never ends is over after 3 s', async () => {
  open();
  await presentation.showWhiteboard(1);
  done = [];
  board.shown.stepCount = 2;
  presentation.turn(1);
  presentation.turn(1);
  expect(done).toEqual(['step']);
  await vi.advanceTimersByTimeAsync(3000);
  board.shown.step = 1;
  presentation.turn(1);
  board.emit('gotoBoard');
  await vi.advanceTimersByTimeAsync(0);
  expect(done).toEqual(['step', 'page 3', 'server 3']);
  presentation.turn(1);
  presentation.turn(1);
  expect(toast.info).toHaveBeenCalledOnce();
});

test.each([
  ['the presenter', 'u_me', ['server 1']],
  ['nobody else', 'u_other', []],
])('when a page before the shown one is deleted, %s corrects its number', async (_who, user_id, told) => {
  open();
  useMulTeachersModule().setUsingWhiteboard({
    active: 1,
    activePage: 2,
    activeUserId: user_id,
    activeUserName: '',
  });
  board.shown.index = 1;
  await nextTick();
  await vi.advanceTimersByTimeAsync(0);
  board.shown.index = 0;
  await nextTick();
  await vi.advanceTimersByTimeAsync(0);
  expect(done).toEqual(told);
});

test('who presents nothing turns no pages', () => {
  open();
  usePublicClassStore().coursewareListUsing = [];
  presentation.turn(1);
  expect([done, vi.mocked(toast.info).mock.calls]).toEqual([[], []]);
});
