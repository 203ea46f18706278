// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { nextTick, reactive } from 'vue';
import { DEFAULT_FILE } from '@foundation/board';
import { refusal, type Answers } from '@foundation/testing/page-stage';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { SETTLED_MS } from '../../constants/times';
import {
  useMulTeachersModule,
  usePictureModule,
  usePublicClassStore,
  useRoomModule,
  useStatusBarModule,
} from '../../store';
import { LIVE, openLive, OWN_ID, teacher, type FakeIm } from '../../testing/open-live';
import type { LiveBoardEvents, PresentationEvents, ScreenShareEvents } from '../contract';
import { LivePresentation } from './presentation';

/**
 * Writes of the whiteboard record go here. The default answer logs each as `server N`, N being the
 * page counted from 1, or 0 when a page is given up.
 */
const USE = `${LIVE}whiteboard/update_using_whiteboard`;
const me = teacher(OWN_ID);
const other = teacher('u_other');
/**
 * Pictures stand in the list of teachers as entries of their own. `send` below removes these two
 * by identity, so a spread copy of one would stay.
 */
const BOARD = teacher('board', { user_type: 1 });
const SCREEN = teacher(OWN_ID, { user_type: 2 });
const TABLE = { is_round_table_on: 1, round_table_main_user_id: OWN_ID };

/** What the server holds. */
let use: { active: number; active_page: number; user_id: string; username: string };
/**
 * The list as the server has it. The store learns of a change only through `refresh` or
 * `setOnlineUsers`, which lets a test keep the client behind the server.
 */
let users: object[];
let im: FakeIm;
let run: object;
/** What the services did and said, oldest first. */
let done: string[];
/**
 * Makes `send` throw before it logs or alters the list, so that viewers keep the picture they had.
 */
let isLayoutRefused: boolean;
let presentation: LivePresentation;
let board: ReturnType<typeof fakeBoard>;
const told = vi.fn<(...values: PresentationEvents['shown']) => void>();

/**
 * Reactive, because the server is told of a turned page through a watch on `shown`, not by a call
 * from the board. Indexes count from 0, while the log, the server's records and the messages count
 * from 1: index 1 is `page 2`.
 */
function fakeBoard() {
  const shown = reactive({
    fileId: DEFAULT_FILE,
    index: 0,
    step: 0,
    stepCount: 1,
    pages: ['#DEFAULT', '2#DEFAULT', '3#DEFAULT'],
    whiteboards: ['#DEFAULT', '2#DEFAULT', '3#DEFAULT'],
  });
  function showPage(fileId: string, index: number): void {
    done.push(`page ${index + 1}`);
    Object.assign(shown, { fileId, index });
  }
  return Object.assign(new TinyEventEmitter<LiveBoardEvents>(), {
    shown,
    board: {
      // Logs without moving `shown.step`; a test that needs the step to have been played sets it
      // by hand.
      nextStep: () => done.push('step'),
      nextBoard: () => showPage(shown.fileId, shown.index + 1),
    },
    has: async () => true,
    showPage,
  });
}

/**
 * The service takes a `selectedScreenId` other than null for a running capture, whatever the list
 * of teachers says.
 */
function share(isOn: boolean): void {
  useStatusBarModule().selectedScreenId = isOn ? 'screen' : null;
}

/** `page`: who shows the whiteboard's second page as this client begins. */
function open(list: object[], { page = '', room = {}, answers = {} as Answers } = {}): void {
  users = list;
  isLayoutRefused = false;
  // Page 2 on the server is index 1 on the board. The two must agree, or the presentation would
  // begin with a difference to correct.
  use = { active: page ? 1 : 0, active_page: 2, user_id: page, username: '' };
  board = fakeBoard();
  const live = openLive({
    room,
    users,
    answers: {
      [`${LIVE}online_teacher_list`]: () => users,
      [`${LIVE}whiteboard/using_whiteboard`]: () => use,
      [`${LIVE}coursewares/list`]: () => ({ data: [] }),
      // Whoever held the record before, a write puts the own user there, also when it only sets
      // `active` to 0. Tests about other holders replace this answer.
      [USE]({ active, active_page }) {
        done.push(`server ${active_page}`);
        use = { active: Number(active), active_page: Number(active_page), user_id: OWN_ID, username: '' };
      },
      ...answers,
    },
    services: {
      board,
      quorvoTrtc: {
        screen: Object.assign(new TinyEventEmitter<ScreenShareEvents>(), {
          isStarting: false,
          callOff() {},
          stop() {
            share(false);
            done.push('share ends');
          },
        }),
      },
      layouts: {
        // Reads `shared` when it is called, as a layout depends on the choice of that moment. A
        // page and a courseware both travel as the `BOARD` entry, and without a choice no picture
        // is left. The store hears of the new list at the next `refresh`.
        async send() {
          if (isLayoutRefused) throw refusal(5, 'Not now');
          const { shared } = useStatusBarModule();
          done.push(`picture ${shared ?? 'alone'}`);
          const stream = { board: BOARD, course: BOARD, screen: SCREEN, alone: undefined }[shared ?? 'alone'];
          users = [...users.filter((user) => user !== BOARD && user !== SCREEN), ...(stream ? [stream] : [])];
        },
      },
      stage: {
        // Neither `join` nor `quit` changes `on_stage`, so a teacher who began off the stage stays
        // off it in the list unless the test says otherwise.
        join: async () => void done.push('join'),
        quit: async () => void done.push('quit'),
        refresh: async () => useMulTeachersModule().setOnlineUsers(users),
      },
    },
  });
  ({ im } = live);
  ({ run } = live.services);
  // One array for the messages sent and for the steps of server, board and layout, so that a test
  // can check their order across services. It has to be emptied in place: a new array would miss
  // the messages.
  done = im.told;
  useMulTeachersModule().$patch({ boardId: 'board', isReadyOnlineList: true });
  // The record and the index are set before the presentation is built. Its watches then start from
  // this state and don't take it for a turned page.
  if (page) {
    const record = { active: 1, activePage: 2, activeUserId: page, activeUserName: '' };
    useMulTeachersModule().setUsingWhiteboard(record);
    board.shown.index = 1;
  }
  presentation = new LivePresentation(live.services);
  presentation.on('shown', told);
}

// The fake clock has to run before `open`, as the debounces and waits of the services would
// otherwise use real time.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  // `told` is shared by the tests, and calls left from one would spoil the counts of the next.
  vi.clearAllMocks();
});

// The order matters to viewers: the old share stops only after the new picture is laid out, so
// there is no gap between them. The `true` says that the kind of picture has changed, here from
// screen to board.
test('a page is shown when the server knows of it, then viewers get its picture; a share ends after that', async () => {
  open([me, SCREEN]);
  share(true);
  await presentation.showWhiteboard(1);
  expect(done).toEqual(['join', 'server 2', 'page 2', 'picture board', 'share ends', 'switchBoardIndex']);
  expect(told).toHaveBeenCalledExactlyOnceWith({ kind: 'board', page: '2#DEFAULT' }, true);

  // The second press finds its whiteboard already presented and goes the short way: no `join` and
  // no `picture`, only the page and a message. The server follows through the watch on the board,
  // hence `server 3` comes last.
  done.length = 0;
  await presentation.showWhiteboard(2);
  await vi.advanceTimersByTimeAsync(0);
  expect(done).toEqual(['page 3', 'switchBoardIndex', 'server 3']);
});

// An undefined `shared` means the camera was chosen last. The record and the list both still speak
// for the board, so only the comparison with `shared` keeps the press from passing for a mere turn
// of the page.
test('a page pressed after the camera gets its picture, although the list still has the one before', async () => {
  open([me, BOARD], { page: OWN_ID });
  useStatusBarModule().shared = undefined;
  await presentation.showWhiteboard(2);
  expect(done).toContain('picture board');
});

test.each<[string, () => unknown, boolean]>([
  ['leaves the stage before the live', () => {}, true],
  ['stays on stage in the live', () => (usePublicClassStore().lessonState = 1), false],
])('whoever shows nothing any more %s', async (_what, act, isLeaving) => {
  open([me, BOARD], { page: OWN_ID });
  act();
  await presentation.end();
  expect(done.includes('quit')).toBe(isLeaving);
  expect(use.active).toBe(0);
});

// Twice `SETTLED_MS` outlasts the debounce after which an abandoned picture is ended. The empty
// log shows that a replaced client neither lays out the cameras nor quits the stage.
test('who goes on with another client is left on stage there when he shares his screen', async () => {
  open([me]);
  Object.assign(run, { isOut: true });
  useMulTeachersModule().setOnlineUsers((users = [me, SCREEN]));
  await vi.advanceTimersByTimeAsync(2 * SETTLED_MS);
  expect(done).toEqual([]);
});

test('another teacher is interrupted only when he is told', async () => {
  open([{ ...me, on_stage: 0 }, other]);
  expect(presentation.isInterrupting()).toBe(true);
  // Cut off, the order to the other teacher can't go out, so the stage just joined is left again
  // and no page is claimed. The takeover ends with that run, and the second press has to announce
  // itself anew.
  im.isCutOff = true;
  await presentation.showWhiteboard(0);
  expect(done).toEqual(['join', 'quit']);

  im.isCutOff = false;
  await presentation.showWhiteboard(0);
  // The first two entries belong to the failed attempt. `arrayContaining` checks presence here,
  // not order.
  expect(done.slice(2)).toEqual(expect.arrayContaining(['join', 'all: tickTeacher', 'server 1']));
});

test('who begins the live on the way to the stage has taken it over with that', async () => {
  open([{ ...me, on_stage: 0 }, other]);
  // Not awaited, so that the live begins while the way to the stage is still under way. The
  // missing `tickTeacher` between `join` and `server 1` shows that nobody is sent off a second
  // time.
  const showing = presentation.showWhiteboard(0);
  const { roomInfo } = useRoomModule();
  Object.assign(roomInfo, { push_state: 1, main_user_id: OWN_ID });
  usePublicClassStore().lessonState = 1;
  await showing;
  expect(done.slice(0, 2)).toEqual(['join', 'server 1']);
  expect([done.includes('quit'), roomInfo.main_user_id]).toEqual([false, OWN_ID]);
});

test('who thinks better of it on the way to the stage interrupts nobody', async () => {
  open([{ ...me, on_stage: 0 }, other]);
  useMulTeachersModule().setOnlineUsers(users);
  void presentation.showWhiteboard(0);
  // The second press replaces `wanted` and gets the promise of the run already going, so awaiting
  // it covers the rest of the first press too. No `tickTeacher` and no `server` entry may appear.
  await presentation.showCamera();
  expect(done).toEqual(['join', 'quit', 'picture alone']);
});

// In the first case the teacher is off the stage, so the board is only chosen again and no layout
// is sent. In the second the other presenter makes going on an interruption, and the old record is
// released as `server 0`.
test.each([
  ['goes on', { ...me, on_stage: 0 }, 'board', []],
  ['is over once somebody else presents', other, undefined, ['server 0']],
])('what the client showed when it broke off %s', async (_what, user, shared, expected) => {
  open([user], { page: OWN_ID });
  im.emit('txIm-enter-room');
  await vi.advanceTimersByTimeAsync(0);
  expect([useStatusBarModule().shared, done]).toEqual([shared, expected]);
});

// A page has a record to free, hence `server 0` in the first case. A screen has none, and counts
// as abandoned because no capture runs in this client. The third picture stays since its presenter
// is in the list.
test.each([
  ['whose presenter has left the stage', [me, BOARD], 'u_other', ['picture alone', 'server 0']],
  ['whose capture broke off with this client', [me, SCREEN], '', ['picture alone']],
  ['that somebody on stage shows', [me, other, BOARD], 'u_other', []],
])('the host of a round table ends a picture %s', async (_what, list, page, expected) => {
  open([me], { page, room: TABLE });
  users = list;
  useMulTeachersModule().setOnlineUsers(list);
  await vi.advanceTimersByTimeAsync(2 * SETTLED_MS);
  expect(done).toEqual(expected);
});

test.each([
  ['goes on to name him', 'u_other', 0],
  ['names somebody newer', 'u_new', 1],
])(
  'a start ends the former presenter’s page until it works, if the record %s',
  async (_what, holder, active) => {
    // One refusal, then success. The counter falls below 1 with the first request, which proves
    // that the end was tried at all.
    let refusals = 1;
    const answer: Answers[string] = () => {
      if (refusals-- > 0) throw refusal(5, 'Not now');
      use.active = 0;
    };
    open([me, other, teacher('u_new')], { page: 'u_other', answers: { [USE]: answer } });
    presentation.beginLive();
    await vi.advanceTimersByTimeAsync(0);
    // The holder changes between the refused request and its repetition. A repetition that didn't
    // look at the record again would end the page of `u_new`.
    use.user_id = holder;
    await vi.advanceTimersByTimeAsync(SETTLED_MS);
    expect([refusals < 1, use.active]).toEqual([true, active]);
  },
);

test('a guest whose link ends while the server answers shows nothing', async () => {
  const answer: Answers[string] = async ({ active, active_page }) => {
    // The claim lands at 1000 ms, though the guest has left at 500. The page must then be given up
    // by a second write, which takes until about 2000; the test looks at 2500. This answer logs
    // nothing, so `done` stays empty.
    await new Promise((resolve) => setTimeout(resolve, 1000));
    use = { active: Number(active), active_page: Number(active_page), user_id: OWN_ID, username: '' };
  };
  const room = { ...TABLE, round_table_main_user_id: 'u_other' };
  open([me, other], { room, answers: { [USE]: answer } });
  void presentation.showWhiteboard(1);
  await vi.advanceTimersByTimeAsync(500);
  users = [{ ...me, on_stage: 0 }, other];
  useMulTeachersModule().setOnlineUsers(users);
  await vi.advanceTimersByTimeAsync(2000);
  expect([use.active, done, told.mock.calls]).toEqual([0, [], []]);
});

// Off the stage, a guest of a round table could present nothing, but the host may join again. A
// screen needs no whiteboard record, so no `server` entry is expected.
test('the host of a round table who has lost his place while he chose a screen comes back and shares it', async () => {
  open([{ ...me, on_stage: 0 }], { room: TABLE });
  share(true);
  await presentation.showScreen();
  expect(done).toEqual(['join', 'picture screen', 'tipsScreenCapture']);
});

test.each([
  ['asks before he shares', {}, [me, SCREEN], ['share ends', 'kickSubStreamDone']],
  [
    'shares already, and viewers see him',
    { isReplaced: true },
    [me, { ...SCREEN, user_id: 'u_other' }],
    ['share ends', 'kickSubStreamDone'],
  ],
  ['shares already, and viewers see this one', { isReplaced: true }, [me, SCREEN], []],
])('at a round table a colleague %s', async (_what, request, list, expected) => {
  open([me, SCREEN], { room: TABLE });
  share(true);
  // Only the server has the new list at first. An order with `isReplaced` makes the service
  // refresh before it decides, and who holds the screen entry then tells whether the own share
  // ends. Without it the share stops at once. The answer goes out only when nothing is shared any
  // more.
  users = list;
  im.hear('kickSubStream', { teacherId: 'u_other', timeStamp: 7, ...request });
  await vi.advanceTimersByTimeAsync(0);
  expect(done).toEqual(expected);
});

test('slides play their steps before they turn; a step that never ends is over after 3 s', async () => {
  open([me, BOARD], { page: OWN_ID });
  const tellLast = vi.fn();
  presentation.on('lastPage', tellLast);
  useStatusBarModule().uiMode = 'board';
  board.shown.stepCount = 2;
  presentation.turn(1);
  // Ignored, because the step before it hasn't ended; otherwise `done` would hold a second entry.
  presentation.turn(1);
  expect(done).toEqual(['step']);
  await vi.advanceTimersByTimeAsync(3000);
  board.shown.step = 1;
  presentation.turn(1);
  // Tells that the page has turned, which lets the next press count. From index 2, the last of
  // three pages, both further presses find no page, yet `lastPage` is told once.
  board.emit('gotoBoard');
  await vi.advanceTimersByTimeAsync(0);
  expect(done).toEqual(['step', 'page 3', 'server 3']);
  presentation.turn(1);
  presentation.turn(1);
  expect(tellLast).toHaveBeenCalledExactlyOnceWith(1);
});

test('a document that the whiteboard has missed, as when the window closed offline, comes back', async () => {
  // The server's page 2 becomes index 1. The document isn't shown before the board reports
  // `success`, so the list that came earlier has to be remembered or looked at again.
  const document = { file_id: 'm_1', fid: 'f_1', active_page: 2, active_user_id: OWN_ID };
  open([me], { answers: { [`${LIVE}coursewares/list`]: () => ({ data: [document] }) } });
  im.hear('updateCoursewareList');
  await vi.advanceTimersByTimeAsync(0);
  expect(board.shown.fileId).toBe(DEFAULT_FILE);
  useStatusBarModule().setBoardState('success');
  await vi.advanceTimersByTimeAsync(0);
  expect(board.shown).toMatchObject({ fileId: 'f_1', index: 1 });
});

test.each([
  ['the presenter', OWN_ID, ['server 1']],
  ['nobody else', 'u_other', []],
])('when a page before the shown one is deleted, %s corrects its number', async (_who, page, expected) => {
  open([me, BOARD], { page });
  // Deleting a page in front moves the shown one from index 1 to 0 without `showPage`, so no
  // `page` entry appears. The watch needs a tick to notice it, and the request the timers after
  // that.
  board.shown.index = 0;
  await nextTick();
  await vi.advanceTimersByTimeAsync(0);
  expect(done).toEqual(expected);
});

test('the server hears of a turned page also when it could not be asked at first', async () => {
  let looks = 0;
  const answer = () => {
    if ((looks += 1) === 1) throw refusal(5, 'Not now');
    return use;
  };
  open([me, BOARD], { page: OWN_ID, answers: { [`${LIVE}whiteboard/using_whiteboard`]: answer } });
  // The page turns while the first question is still unanswered or refused. The new index must
  // outlast the wait and reach both the server and the store.
  board.shown.index = 2;
  await vi.advanceTimersByTimeAsync(SETTLED_MS);
  expect([done, usePictureModule().page?.index]).toEqual([['server 3'], 2]);
});

test.each([
  ['viewers get a page', false, 1],
  ['a page whose picture was refused is free again', true, 0],
])('%s, also when the server can’t tell at first who shows it', async (_what, isRefused, active) => {
  let looks = 0;
  const answer = () => {
    // Five questions are refused and the sixth is answered.
    if ((looks += 1) < 6) throw refusal(5, 'Not now');
    return use;
  };
  open([me], { room: TABLE, answers: { [`${LIVE}whiteboard/using_whiteboard`]: answer } });
  isLayoutRefused = isRefused;
  await presentation.showWhiteboard(1);
  // The record is written before the layout, so it is active in both cases, even where the layout
  // was refused. It can be given up only once the server has said whose it is, for which five
  // times `SETTLED_MS` leaves room.
  expect([use.active, done.includes('picture board')]).toEqual([1, !isRefused]);
  await vi.advanceTimersByTimeAsync(5 * SETTLED_MS);
  expect(use.active).toBe(active);
});

test('who is overtaken by a colleague before the live learns by whom', async () => {
  const overtaken = vi.fn();
  open([me, other], {
    answers: { [USE]: () => void (use = { active: 1, active_page: 1, user_id: 'u_other', username: 'Ben' }) },
  });
  presentation.on('overtaken', overtaken);
  await presentation.showWhiteboard(1);
  expect(overtaken).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ userName: 'Ben' }));
  expect(told).not.toHaveBeenCalled();
});
