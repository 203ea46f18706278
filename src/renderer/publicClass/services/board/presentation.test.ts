// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { nextTick, reactive } from 'vue';
import { DEFAULT_FILE } from '@foundation/board';
import { refusal, type Answers } from '@foundation/testing/page-stage';
import { isConfirmed } from '@foundation/ui/overlays/confirm';
import { toast } from '@foundation/ui/toast/toast';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { MixModes } from '../../constants/streams';
import { SETTLED_MS } from '../../constants/times';
import { useMulTeachersModule, usePublicClassStore, useRoomModule, useStatusBarModule } from '../../store';
import { LIVE, openLive, OWN_ID, teacher, type FakeIm } from '../../testing/open-live';
import type { LiveBoardEvents, ScreenShareState } from '../contract';
import { LivePresentation } from './presentation';

// Vitest lifts these mocks above the imports, so the code under test gets them, too. Until a test
// sets an answer, `isConfirmed` returns `undefined`, which is no consent.
vi.mock('@foundation/ui/overlays/confirm', () => ({ isConfirmed: vi.fn() }));
vi.mock('@foundation/ui/toast/toast', () => ({
  toast: { error: vi.fn(), info: vi.fn(), success: vi.fn() },
}));

const USE = `${LIVE}whiteboard/update_using_whiteboard`;
const me = teacher(OWN_ID);
const other = teacher('u_other');

/**
 * The server's record of who shows which page. The fake answers below read and replace it, and
 * tests overwrite it to play a change made elsewhere.
 */
let use: { active: number; active_page: number; user_id: string; username: string };
let im: FakeIm;
/** What the services did and said, oldest first. */
let done: string[];
let presentation: LivePresentation;
let board: ReturnType<typeof fakeBoard>;

function fakeBoard() {
  // Reactive, so that a test can play a turned page by setting `board.shown.index`.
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
    // Takes an index from 0 but notes the page from 1, as the server counts: index 1 becomes "page
    // 2". It emits no `gotoBoard`; a test that needs the event emits it itself.
    showPage(fileId: string, index: number) {
      done.push(`page ${index + 1}`);
      Object.assign(shown, { fileId, index });
    },
  });
}

/**
 * One object for all tests, which they change directly; `open` puts it back to "started".
 */
const screen: ScreenShareState = { state: 'started' };
const send = vi.fn(async () => void done.push('picture'));

function open({ users = [me], answers = {} }: { users?: object[]; answers?: Answers } = {}): void {
  use = { active: 0, active_page: 0, user_id: '', username: '' };
  screen.state = 'started';
  board = fakeBoard();
  const live = openLive({
    users,
    answers: {
      // A function, so that every request gets the record as it stands at that moment.
      [`${LIVE}whiteboard/using_whiteboard`]: () => use,
      // Stands in for a server that accepts the page. A test's own `answers` are spread after it
      // and so replace it under the same key.
      [USE]({ active, active_page }) {
        done.push(`server ${active_page}`);
        use = { active: Number(active), active_page: Number(active_page), user_id: OWN_ID, username: '' };
      },
      ...answers,
    },
    services: {
      board,
      quorvoTrtc: {
        screen: {
          current: screen,
          // Notes the picture's mode at the moment the share ends, which shows whether the mode
          // was changed before or after.
          stop() {
            screen.state = 'none';
            done.push(`share ends in ${useStatusBarModule().mixin}`);
          },
        },
      },
      layouts: { send },
      stage: {
        join: async () => void done.push('join'),
        quit: async () => void done.push('quit'),
        refresh: async () => {},
      },
    },
  });
  useStatusBarModule().uiMode = 'board';
  im = live.im;
  // From here on the fakes above and the messenger write to the same list, so that requests, pages
  // and messages can be compared in one order. The fakes look up `done` when they are called, not
  // when they are made.
  done = im.told;
  presentation = new LivePresentation(live.services);
}

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  // Forgets the recorded calls but not the implementations: an answer set with `mockResolvedValue`
  // still holds in the next test.
  vi.clearAllMocks();
});

test('a page is shown when the server knows of it, then viewers get its picture; a share ends after that', async () => {
  open();
  await presentation.showWhiteboard(1);
  // The order is the point. The server accepts before the page turns here, and the share ends when
  // the mode is already that of the whiteboard. The picture follows, and the message to the others
  // comes last.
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
  // Nothing after "join" has happened: no page, no picture and no end of the share.
  expect([done, useStatusBarModule().mixin]).toEqual([['join'], MixModes.camera]);
  expect(toast.error).toHaveBeenCalledExactlyOnceWith('Not now');
});

test.each<[string, () => unknown, string[]]>([
  ['shows nothing before the live', () => {}, ['quit']],
  ['shares his screen', () => (screen.state = 'started'), []],
  ['has turned to the whiteboard meanwhile', () => (useStatusBarModule().shared = 'board'), []],
  ['is live', () => (usePublicClassStore().lessonState = 1), []],
])('whoever %s stays on stage only for that', async (_what, act, expected) => {
  open();
  // `open` starts with a running share, which would by itself keep the teacher on stage in every
  // case; `act` then sets the one reason to be tested.
  screen.state = 'none';
  act();
  await presentation.stepDown();
  expect(done).toEqual(expected);
});

test('a picture that is refused after the share has ended doesn’t show the screen again', async () => {
  open();
  useStatusBarModule().shared = 'screen';
  send.mockRejectedValueOnce(refusal(5, 'Not now'));
  await presentation.showWhiteboard(1);
  // The share is already over when the picture is refused, so the mode must fall back to the
  // camera and not to the screen that was shown before.
  expect([screen.state, useStatusBarModule().mixin]).toEqual(['none', MixModes.camera]);
});

test.each([
  ['refused', [], 'Not now'],
  ['told', ['server 0'], undefined],
])('a page that is %s late leaves the screen that was shared meanwhile', async (_what, expected, failure) => {
  open({
    answers: {
      [USE]: async ({ active, active_page }) => {
        // Taking a page back is answered at once and without a wait; it is noted as "server 0".
        if (Number(active) === 0) return void done.push(`server ${active_page}`);
        await new Promise((resolve) => setTimeout(resolve, 1000));
        if (failure) throw refusal(5, failure);
        use = { active: 1, active_page: Number(active_page), user_id: OWN_ID, username: '' };
      },
    },
  });
  screen.state = 'none';
  const showing = presentation.showWhiteboard(1);
  await vi.advanceTimersByTimeAsync(500);
  // Halfway through the 1000 ms that the server takes, the teacher shares his screen. A refusal
  // then needs nothing more, while an accepted page has to be taken back, hence "server 0" in the
  // second case.
  screen.state = 'started';
  useStatusBarModule().shared = 'screen';
  await vi.advanceTimersByTimeAsync(500);
  await showing;
  expect(useStatusBarModule().mixin).toBe(MixModes.camera_screen);
  expect(done.filter((step) => /server|share|picture/.test(step))).toEqual(expected);
});

test('another teacher is interrupted only when that is wanted, and only when he is told', async () => {
  open({ users: [{ ...me, on_stage: 0 }, other] });
  vi.mocked(isConfirmed).mockResolvedValueOnce(false);
  await presentation.showWhiteboard(0);
  expect(done).toEqual([]);

  vi.mocked(isConfirmed).mockResolvedValue(true);
  // The teacher agrees this time, but the messenger can't reach the other one. Joining is undone
  // and the server hears of no page.
  im.isCutOff = true;
  await presentation.showWhiteboard(0);
  expect(done).toEqual(['join', 'quit']);

  im.isCutOff = false;
  await presentation.showWhiteboard(0);
  // Skips the two entries of the failed attempt. `arrayContaining` leaves the order and further
  // entries open.
  expect(done.slice(2)).toEqual(expect.arrayContaining(['join', 'all: tickTeacher', 'server 1', 'picture']));
});

test.each([
  ['goes on', { ...me, on_stage: 0 }, MixModes.camera_board, []],
  ['is over once somebody else presents', other, MixModes.camera, ['server 0']],
])('what the client showed when it broke off %s', async (_what, user, mixin, told) => {
  open({ users: [user] });
  // The server still has this teacher's first page from before the break; entering the room makes
  // the client look at that.
  use = { active: 1, active_page: 1, user_id: OWN_ID, username: '' };
  im.emit('txIm-enter-room');
  // Advancing by 0 ms lets pending promises and due timers finish without moving the clock.
  await vi.advanceTimersByTimeAsync(0);
  expect([useStatusBarModule().mixin, done]).toEqual([mixin, told]);
});

/** The host of a round table is alone on stage while viewers see the whiteboard of `user_id`. */
function openRoundTable(user_id: string, answers?: Answers): void {
  open({ answers });
  useRoomModule().setRoomInfo({ user_id: OWN_ID, is_round_table_on: 1, round_table_main_user_id: OWN_ID });
  use = { active: 1, active_page: 1, user_id, username: '' };
  const teachers = useMulTeachersModule();
  // `arePagesAbandoned` also demands that the whiteboard is on stage, so it is listed as a user of
  // its own beside the host.
  teachers.boardId = 'board';
  teachers.setOnlineUsers([me, { user_id: 'board', user_type: 1, role_type: 1, on_stage: 1 }]);
}

test.each([
  ['a guest has left whose whiteboard viewers still see', 'u_other', ['server 0', 'picture']],
  ['somebody on stage shows it', OWN_ID, []],
])('the host of a round table brings the faces back when %s', async (_when, user_id, told) => {
  openRoundTable(user_id);
  // Nothing is decided before the stage has been quiet for a while. Then the presenter is looked
  // up among those on stage: "u_other" is missing there, the host himself is not.
  await vi.advanceTimersByTimeAsync(SETTLED_MS);
  expect(done).toEqual(told);
});

test('a guest whose link ends while the server answers shows nothing', async () => {
  const answer: Answers[string] = async ({ active, active_page }) => {
    await new Promise((resolve) => setTimeout(resolve, 1000));
    use = { active: Number(active), active_page: Number(active_page), user_id: OWN_ID, username: '' };
  };
  open({ users: [me, other], answers: { [USE]: answer } });
  useRoomModule().setRoomInfo({ user_id: OWN_ID, is_round_table_on: 1, round_table_main_user_id: 'u_other' });
  const showing = presentation.showWhiteboard(1);
  useMulTeachersModule().setOnlineUsers([{ ...me, on_stage: 0 }, other]);
  // Leaves time for two answers of 1000 ms in a row, one that shows the page and one that takes it
  // back.
  await vi.advanceTimersByTimeAsync(2000);
  await showing;
  expect([use.active, im.told.includes('switchBoardIndex')]).toEqual([0, false]);
  expect(toast.success).not.toHaveBeenCalled();
});

test('a page that the host shows just then stays', async () => {
  const answer: Answers[string] = async ({ active, active_page }) => {
    // Twice the settling time, so that the check for abandoned pages falls due while the server's
    // record still names "u_other". If it acted on that, it would clear the page that the host is
    // just opening.
    await new Promise((resolve) => setTimeout(resolve, 2 * SETTLED_MS));
    use = { active: Number(active), active_page: Number(active_page), user_id: OWN_ID, username: '' };
  };
  openRoundTable('u_other', { [USE]: answer });
  void presentation.showWhiteboard(1);
  await vi.advanceTimersByTimeAsync(10 * SETTLED_MS);
  expect(use).toMatchObject({ active: 1, active_page: 2, user_id: OWN_ID });
});

test('slides play their steps before they turn; a step that never ends is over after 3 s', async () => {
  open();
  await presentation.showWhiteboard(1);
  // Empties the list in place. It is the messenger's own list, too, and a new array would part the
  // two.
  done.length = 0;
  // With two steps and the first one shown, one step remains to be played before the page may
  // turn.
  board.shown.stepCount = 2;
  presentation.turn(1);
  // Ignored, because the step before it hasn't ended; after 3000 ms the next turn is accepted
  // again.
  presentation.turn(1);
  expect(done).toEqual(['step']);
  await vi.advanceTimersByTimeAsync(3000);
  // Step 1 is the last of two, so this turn leaves the page: index 1 becomes 2, noted as "page 3".
  board.shown.step = 1;
  presentation.turn(1);
  board.emit('gotoBoard');
  await vi.advanceTimersByTimeAsync(0);
  expect(done).toEqual(['step', 'page 3', 'server 3']);
  // The fake board has three pages and the last one is shown, so both turns lead nowhere, but the
  // user is told just once.
  presentation.turn(1);
  presentation.turn(1);
  expect(toast.info).toHaveBeenCalledOnce();
});

/** As the server has it, and this client. */
function showsSecondPage(user_id: string): void {
  use = { active: 1, active_page: 2, user_id, username: '' };
  useMulTeachersModule().setUsingWhiteboard({
    active: 1,
    activePage: 2,
    activeUserId: user_id,
    activeUserName: '',
  });
}

test('whoever turns to a page of his own at a round table takes the whiteboard over for good', async () => {
  open();
  showsSecondPage(OWN_ID);
  // Changes the server's record alone, while the store still names this teacher. The client must
  // ask the server before it reports page 3, or it would take the whiteboard from "u_other".
  use = { active: 1, active_page: 3, user_id: 'u_other', username: 'Li' };
  // The page is here before the news of who shows it.
  board.shown.index = 2;
  await vi.advanceTimersByTimeAsync(0);
  expect([done, use.user_id]).toEqual([[], 'u_other']);
});

test('a document that the whiteboard has missed, as when the window closed offline, comes back', async () => {
  const document = { file_id: 'm_1', fid: 'f_1', active_page: 2, active_user_id: OWN_ID };
  open({ answers: { [`${LIVE}coursewares/list`]: () => ({ data: [document] }) } });
  im.hear('updateCoursewareList');
  await vi.advanceTimersByTimeAsync(0);
  // The document is known by now, but the whiteboard is not ready, so the default file stays until
  // the state turns to "success". Page 2 of the document is then index 1.
  expect(board.shown.fileId).toBe(DEFAULT_FILE);
  useStatusBarModule().setBoardState('success');
  await vi.advanceTimersByTimeAsync(0);
  expect(board.shown).toMatchObject({ fileId: 'f_1', index: 1 });
});

test.each([
  ['the presenter', OWN_ID, ['server 1']],
  ['nobody else', 'u_other', []],
])('when a page before the shown one is deleted, %s corrects its number', async (_who, user_id, told) => {
  open();
  showsSecondPage(user_id);
  board.shown.index = 1;
  // Lets the watchers see index 1 first. Without a tick in between, 0 to 1 and back to 0 would
  // count as no change.
  await nextTick();
  await vi.advanceTimersByTimeAsync(0);
  board.shown.index = 0;
  await nextTick();
  await vi.advanceTimersByTimeAsync(0);
  // Index 0 is page 1, while the server has 2. The presenter's client reports it; another viewer's
  // client must not, or it would take over the page.
  expect(done).toEqual(told);
});

test('the server hears of a turned page also when it could not be asked at first', async () => {
  let looks = 0;
  open({
    answers: {
      [`${LIVE}whiteboard/using_whiteboard`]: () => {
        // Refuses the first look and answers the later ones, so "server 3" can be told only if the
        // client asks again.
        if ((looks += 1) === 1) throw refusal(5, 'Not now');
        return use;
      },
    },
  });
  showsSecondPage(OWN_ID);
  board.shown.index = 2;
  await vi.advanceTimersByTimeAsync(SETTLED_MS);
  expect(done).toEqual(['server 3']);
});

test('who presents nothing turns no pages', () => {
  open();
  // With no document in use and no whiteboard of his own, the turn is dropped silently, without
  // the hint that is shown at the last page.
  usePublicClassStore().coursewareListUsing = [];
  presentation.turn(1);
  expect([done, vi.mocked(toast.info).mock.calls]).toEqual([[], []]);
});
