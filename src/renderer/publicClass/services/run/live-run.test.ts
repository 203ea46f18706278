// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { LocalStore } from '@foundation/settings';
import { refusal, SILENCE, type Answers } from '@foundation/testing/page-stage';
import type { RoomInfo } from '../../records';
import { useMulTeachersModule, usePublicClassStore, useRoomModule, useStatusBarModule } from '../../store';
import { LIVE, openLive, OWN_ID, teacher, type FakeIm } from '../../testing/open-live';
import { LiveLayouts } from '../picture/layouts';
import { LiveRun } from './live-run';

const me = teacher(OWN_ID, { user_name: 'Me' });
const ownWhiteboard = { active: 1, activePage: 1, activeUserName: 'Me', activeUserId: OWN_ID };
let live: ReturnType<typeof openLive>;
let im: FakeIm;
let run: LiveRun;
const exitRoom = vi.fn();
const quitStage = vi.fn(async () => {});
const stepOff = vi.fn(async () => {});
/** What the server holds. */
let record: Partial<RoomInfo>;

/**
 * Builds a fresh live, and may be called twice in one test: the mocks are cleared, and `live`,
 * `im` and `run` are replaced. Listeners have to be registered again on the new `run`. By default
 * the server already reports a running stream of this teacher, while the client's own room starts
 * with `push_state` 0.
 */
function open(answers: Answers = {}): void {
  record = { push_state: 1, main_teacher: 'Me', main_user_id: OWN_ID };
  exitRoom.mockClear();
  quitStage.mockClear();
  stepOff.mockClear();
  live = openLive({
    room: { push_state: 0 },
    answers: {
      [`${LIVE}online_teacher_list`]: () => [me],
      // These answers read `record` when a request comes, so a test can change or replace it
      // between two requests.
      [`${LIVE}v2/get_push_state`]: () => ({ push_state: record.push_state }),
      [`${LIVE}v2/room_info`]: () => record,
      ...answers,
    },
    services: { quorvoTrtc: { exitRoom }, stage: { quit: quitStage, refresh: async () => {}, stepOff } },
  });
  // Leaving waits for this event after `exitRoom`. With fake timers a silent mock would hold
  // `leave` up until the test moved the clock.
  exitRoom.mockImplementation(() => live.av.emit('on-exit-room', 0));
  im = live.im;
  // The layouts and the run are built from the same services object and then put into it, so
  // whoever holds that object reaches them too.
  Object.assign(live.services, { layouts: new LiveLayouts(live.services) });
  run = new LiveRun(live.services);
  Object.assign(live.services, { run });
}

/**
 * Gives the number of requests for each command, in the order of the arguments.
 */
const asked = (...commands: string[]) => commands.map((command) => live.asked(LIVE + command).length);

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('a live starts once, however often it is pressed, and is confirmed when viewers get it', async () => {
  open();
  const confirmed = vi.fn();
  run.on('confirmed', confirmed);
  // Both presses come before the first has got an answer, yet each command may go out only once.
  await Promise.all([run.start(), run.start()]);
  expect(asked('v2/join_live', 'v2/update_template', 'start_live')).toEqual([1, 1, 1]);
  // `start` has resolved and the class counts as begun, but the confirmation is still to come. It
  // must come exactly once, although both the server's record and the message below speak of the
  // stream.
  expect([usePublicClassStore().inClass, confirmed.mock.calls]).toEqual([true, []]);
  await vi.advanceTimersByTimeAsync(0);
  im.hear('startLive', { from_user_id: OWN_ID });
  await vi.advanceTimersByTimeAsync(0);
  expect(confirmed).toHaveBeenCalledExactlyOnceWith(true);
  expect(useRoomModule().roomInfo).toMatchObject({ push_state: 1, main_teacher: 'Me', main_user_id: OWN_ID });
});

test('viewers get what the teacher shows by the time of the start, not what he showed when he pressed', async () => {
  open({ [`${LIVE}v2/join_live`]: () => new Promise((resolve) => setTimeout(() => resolve({}), 1000)) });
  const bar = useStatusBarModule();
  const started = run.start();
  // This happens while `v2/join_live` still waits for its answer, which takes 1000 ms. The layout
  // sent afterwards must contain the board, hence `append_stream` is '1'.
  bar.shared = 'board';
  await vi.advanceTimersByTimeAsync(1000);
  await started;
  expect(live.asked(`${LIVE}v2/update_template`).map(({ append_stream }) => append_stream)).toEqual(['1']);
});

test('a client that has given way to another of its teacher starts nothing any more', async () => {
  open({
    [`${LIVE}v2/update_template`]: () => {
      // The client gives way in the middle of its start, while the layout request is out and stays
      // unanswered.
      useStatusBarModule().singleTick = true;
      throw SILENCE;
    },
  });
  await expect(run.start()).rejects.toThrow();
  await live.services.layouts.send();
  // The count of 1 is the request that was lost: neither a repetition nor the explicit
  // `layouts.send()` adds another. The stage is not quit either.
  expect([asked('v2/update_template', 'start_live'), quitStage.mock.calls]).toEqual([[1, 0], []]);
});

// Each of the three requests of a start is refused in turn. The server's message must reach the
// caller, and the stage must be quit once, whichever step failed.
test.each(['v2/join_live', 'v2/update_template', 'start_live'])(
  'a refused %s ends the start, and leaves the stage to others',
  async (step) => {
    open({
      [LIVE + step]: () => {
        throw refusal(1, 'Not now');
      },
    });
    await expect(run.start()).rejects.toMatchObject({ msg: 'Not now' });
    expect([usePublicClassStore().inClass, quitStage.mock.calls.length]).toEqual([false, 1]);
  },
);

/**
 * Returns a function, so that it can be called at once or handed to a timer. It looks `im` up when
 * it runs and thus speaks to the live opened last.
 */
const startOf = (from_user_id: string) => () => im.hear('startLive', { from_user_id });

test('a lost answer is no refusal: the layout is sent again, and the stream tells whether the live begins', async () => {
  let lost = 1;
  open({
    [`${LIVE}v2/update_template`]: () => {
      // Only the first request is lost: `lost` is 1 then and 0 at the second, which gets through.
      if (lost-- > 0) throw SILENCE;
    },
    [`${LIVE}start_live`]: () => {
      // The command gets no answer, but the stream comes out 1500 ms later. This message alone
      // makes the start succeed, since the record is set to `push_state` 0 below.
      setTimeout(startOf(OWN_ID), 1500);
      throw SILENCE;
    },
  });
  record.push_state = 0;
  const start = run.start();
  await vi.advanceTimersByTimeAsync(5000);
  await start;
  expect([usePublicClassStore().inClass, asked('stop_live')]).toEqual([true, [0]]);
});

test('a start that is given up leaves no stream behind, however late it comes', async () => {
  open({
    [`${LIVE}start_live`]: () => {
      throw SILENCE;
    },
  });
  record.push_state = 0;
  // The expectation is attached before the clock moves; otherwise the rejection would come while
  // nobody handles it.
  const failed = expect(run.start()).rejects.toThrow();
  await vi.advanceTimersByTimeAsync(15_000);
  await failed;
  // Giving up quits the stage and sends one `stop_live`. The stream that appears afterwards needs
  // a second one, because the first came before it.
  expect([quitStage.mock.calls.length, asked('stop_live')]).toEqual([1, [1]]);
  startOf(OWN_ID)();
  await vi.advanceTimersByTimeAsync(0);
  expect([usePublicClassStore().inClass, asked('stop_live')]).toEqual([false, [2]]);
});

test('a start that this teacher’s former client has still sent leaves no live without a presenter', async () => {
  open();
  const confirmed = vi.fn();
  run.on('confirmed', confirmed);
  // This client has not called `start`, so a stream under its own user id is not its doing: it is
  // stopped and not confirmed.
  startOf(OWN_ID)();
  await vi.advanceTimersByTimeAsync(0);
  expect([asked('stop_live'), confirmed.mock.calls]).toEqual([[1], []]);
});

test('a stream that never comes out takes the start back', async () => {
  open();
  // A value that is neither 0 nor 1, and a string besides: it must not pass for a running stream.
  record.push_state = '2' as never;
  const notPushed = vi.fn();
  run.on('notPushed', notPushed);
  await run.start();
  // `start` itself has resolved; the start is taken back only later, when the stream has failed to
  // appear.
  await vi.advanceTimersByTimeAsync(15_000);
  expect([notPushed.mock.calls.length, usePublicClassStore().inClass]).toEqual([1, false]);
  expect(asked('stop_live')).toEqual([1]);
});

test('whoever presents stops the stream with him, a guest of a round table only leaves', async () => {
  open();
  await run.start();
  await vi.advanceTimersByTimeAsync(0);
  const stopped = vi.fn();
  run.on('stopped', stopped);
  // Not awaited yet, so that the server's new state and the notice of the pause arrive while he is
  // leaving. They are the result of his own leaving and must not raise `stopped`.
  const left = run.leave();
  record.push_state = 0;
  im.hear('pauseStreaming');
  await left;
  expect([asked('stop_live', 'v2/leave_room'), exitRoom.mock.calls.length]).toEqual([[1, 1], 1]);
  expect([im.told.includes('all: pauseLive'), stopped.mock.calls]).toEqual([true, []]);

  // The second scene is a guest of a round table whose host is `u_host`. The whiteboard in use
  // belongs to the host, so `endOwnPages` leaves it alone, and a guest who doesn't present sends
  // no goodbye to the others.
  open();
  useRoomModule().setRoomInfo({ is_round_table_on: 1, user_id: OWN_ID, round_table_main_user_id: 'u_host' });
  useMulTeachersModule().setOnlineUsers([me]);
  // Another teacher goes on with it.
  useMulTeachersModule().setUsingWhiteboard({ ...ownWhiteboard, activeUserId: 'u_host' });
  await run.leave();
  expect([asked('stop_live', 'whiteboard/update_using_whiteboard'), im.told]).toEqual([[0, 0], []]);
});

test('whoever leaves while his live starts leaves no live behind', async () => {
  let answer = () => {};
  // The answer is held back until the test calls `answer`, so `leave` runs to its end while the
  // start is still waiting.
  open({ [`${LIVE}v2/join_live`]: () => new Promise<void>((resolve) => (answer = resolve)) });
  const start = run.start();
  await run.leave();
  answer();
  await expect(start).rejects.toThrow();
  // The late answer doesn't carry the start any further, and the leaving has already sent a
  // `stop_live` of its own.
  expect(asked('start_live', 'stop_live')).toEqual([0, 1]);
});

// When the answer is lost, the room's record decides. State 2 means that the class is over and
// gives true. With 1 the run goes on waiting for the server's notice, until the limit of 5000 ms
// gives false.
test.each([
  ['has ended it', 2, true],
  ['still has it', 1, false],
])('an end whose answer is lost: the server %s', async (_what, alive_state_num, hasEnded) => {
  open({
    '/_alive/client/manual_stop': () => {
      throw SILENCE;
    },
    [`${LIVE}v2/room_info`]: () => ({ alive_state_num }),
  });
  const end = run.endForGood();
  await vi.advanceTimersByTimeAsync(5000);
  expect(await end).toBe(hasEnded);
});

test('the server’s own notice tells of an end whose answer is lost', async () => {
  // This request never settles, so only the notice can end the race; the clock isn't moved at all.
  open({ '/_alive/client/manual_stop': () => new Promise(() => {}) });
  const end = run.endForGood();
  im.hear('liveStopped');
  expect(await end).toBe(true);
});

/**
 * Has the fields that `ownName` puts into a notice about the presenter.
 */
const takeOver = { teacherId: 'u_new', teacherName: 'New', teacherImg: '' };

test('a take-over puts the former presenter out', async () => {
  open();
  const lost = vi.fn();
  run.on('lostLive', lost);
  useMulTeachersModule().setOnlineUsers([me]);
  // The assertions follow without moving the clock: the former presenter must be out as soon as
  // the message is heard.
  im.hear('tickTeacher', takeOver);
  expect([lost.mock.calls.length, exitRoom.mock.calls.length]).toEqual([1, 1]);
  expect(useStatusBarModule().beenTicked).toBe(true);

  // By now the whiteboard may be in the new presenter's hands.
  useMulTeachersModule().setUsingWhiteboard(ownWhiteboard);
  await run.leave();
  // The whiteboard still counts as his own in the store, but he is already out. Ending it now
  // would take it from the new presenter.
  expect(asked('whiteboard/update_using_whiteboard')).toEqual([0]);
});

test('until viewers get the new presenter, what the server says of the former one ends no live', async () => {
  open({
    '/_alive/client/to_rush_start_live': () => ({ is_successful: 1 }),
    '/_alive/client/change_lecturer': () => {
      // The change of presenter goes unanswered, and `takeOver` must resolve all the same.
      throw SILENCE;
    },
  });
  const told: string[] = [];
  for (const event of ['stopped', 'lostLive', 'notPushed'] as const) run.on(event, () => told.push(event));
  startOf('u_li')();
  record = { push_state: 1, main_teacher: 'Li', main_user_id: 'u_li' };
  await run.takeOver();
  // Taken over, but not yet on the air: up to this teacher's own `startLive`, the messages still
  // concern Li's stream.
  expect(useRoomModule().isStreaming).toBe(false);
  im.hear('txIm-enter-room');
  startOf('u_li')();
  await vi.advanceTimersByTimeAsync(1200);
  startOf(OWN_ID)();
  await vi.advanceTimersByTimeAsync(30_000);
  // The record names Li to the end, even 30 seconds after the own stream came out. That outdated
  // answer must neither raise an event nor make Li the presenter again.
  expect([told, useRoomModule().isStreaming, useRoomModule().isMainTeacher]).toEqual([[], true, true]);
});

test('who presents is asked for until he has told the server', async () => {
  open();
  // The stream runs, but the server has no presenter yet. This client counts as main teacher only
  // until a later request, within 3000 ms, brings Li's name.
  record = { push_state: 1, main_teacher: '', main_user_id: '' };
  im.hear('txIm-enter-room');
  await vi.advanceTimersByTimeAsync(0);
  expect([useRoomModule().streamPushing, useRoomModule().isMainTeacher]).toEqual([true, true]);
  record = { push_state: 1, main_teacher: 'Li', main_user_id: 'u_li' };
  await vi.advanceTimersByTimeAsync(3000);
  expect(useRoomModule().isMainTeacher).toBe(false);
});

test('whom the viewers get now puts the former presenter out, whether or not he was told', async () => {
  open();
  await run.start();
  startOf(OWN_ID)();
  await vi.advanceTimersByTimeAsync(0);
  const lost = vi.fn();
  run.on('lostLive', lost);
  // No `tickTeacher` was heard before: the stream of another teacher is enough, and its sender's
  // id is passed on to the listener.
  startOf('u_new')();
  expect(lost).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ teacherId: 'u_new' }));
});

test('a live that begins while another teacher comes on stage to show something goes on alone', async () => {
  open();
  await run.start();
  startOf(OWN_ID)();
  const told: string[] = [];
  run.on('lostLive', () => told.push('live'));
  // With `beforeClass` the message comes from a teacher who took the live for not begun. Right
  // after the start it doesn't end the live, and this client answers with a `tickTeacher` of its
  // own; the same message 3000 ms later does end it.
  im.hear('tickTeacher', { ...takeOver, beforeClass: true });
  await vi.advanceTimersByTimeAsync(3000);
  expect([told, im.told.at(-1)]).toEqual([[], 'all: tickTeacher']);
  im.hear('tickTeacher', { ...takeOver, beforeClass: true });
  expect(told).toEqual(['live']);

  open();
  useMulTeachersModule().setOnlineUsers([me]);
  run.on('lostPreview', () => told.push('preview'));
  startOf('u_li')();
  await vi.advanceTimersByTimeAsync(0);
  // `told` is shared by both runs, so 'live' is left from the first. The second teacher was on
  // stage without a live of his own and therefore gets `lostPreview`, and his stage is quit.
  expect([told, quitStage.mock.calls.length]).toEqual([['live', 'preview'], 1]);
});

// In the first case the server denies the right and the error has a fixed text; in the second it
// grants the right but refuses the start, and its own message is passed on.
test.each<[string, Answers, string]>([
  ['the right to it', { '/_alive/client/to_rush_start_live': () => ({ is_successful: 0 }) }, '上播失败'],
  [
    'its start',
    {
      '/_alive/client/to_rush_start_live': () => ({ is_successful: 1 }),
      [`${LIVE}start_live`]: () => {
        throw refusal(1, 'Li is live');
      },
    },
    'Li is live',
  ],
])('a take-over for which the server refuses %s says why', async (_what, answers, reason) => {
  open(answers);
  await expect(run.takeOver()).rejects.toThrow(reason);
});

test('of two teachers who take the live over at once, the one whom the server names goes on', async () => {
  open();
  const lost = vi.fn();
  run.on('lostLive', lost);
  useMulTeachersModule().setOnlineUsers([me]);
  const start = run.start();
  // Heard once during the start and once after it. The server's record names this teacher both
  // times, so neither message puts him out.
  im.hear('tickTeacher', takeOver);
  await start;
  im.hear('tickTeacher', takeOver);
  await vi.advanceTimersByTimeAsync(0);
  expect([lost.mock.calls.length, exitRoom.mock.calls.length]).toEqual([0, 0]);

  open({
    [`${LIVE}start_live`]: () => {
      throw refusal(1, 'New is live');
    },
  });
  run.on('lostLive', lost);
  useMulTeachersModule().setOnlineUsers([me]);
  // `isOut` is read at the moment of the rejection: whoever handles the failed start must already
  // see that the live is lost.
  const isOut = run.start().catch(() => run.isOut);
  im.hear('tickTeacher', takeOver);
  expect([await isOut, lost.mock.calls.length]).toEqual([true, 1]);
});

test('what the server said before a start, and what arrives after it, ends no live', async () => {
  let answer = (_record: Partial<RoomInfo>) => {};
  const late = new Promise<Partial<RoomInfo>>((resolve) => (answer = resolve));
  let asked = 0;
  // Only the first request, caused by `pauseLive`, gets the held-back answer; later ones get the
  // current record. The local `asked` is a counter and hides the helper of that name.
  open({ [`${LIVE}v2/room_info`]: () => (asked++ === 0 ? late : record) });
  const ended = vi.fn();
  for (const event of ['notPushed', 'stopped', 'lostLive'] as const) run.on(event, ended);
  im.hear('pauseLive');
  await run.start();
  await vi.advanceTimersByTimeAsync(0);
  // This answer belongs to a question from before the start. Applied now, it would take the
  // teacher off the air in the middle of his live.
  answer({ push_state: 0, main_teacher: '', main_user_id: '' });
  await vi.advanceTimersByTimeAsync(0);
  expect([ended.mock.calls, useRoomModule().streamPushing]).toEqual([[], true]);
});

test('whoever looked on at a take-over can present later, and then his live ends with him', async () => {
  open();
  // He isn't on stage here, so the message concerns others and must leave no mark. The single
  // `exitRoom` below comes from his own leaving.
  im.hear('tickTeacher', takeOver);
  await run.start();
  await run.leave();
  expect([exitRoom.mock.calls.length, asked('stop_live')]).toEqual([1, [1]]);
});

test('once the presenter has paused, nobody has to be asked for the live', async () => {
  open();
  const room = useRoomModule();
  const hear = async (kind: 'pauseLive' | 'startLive') => {
    im.hear(kind);
    await vi.advanceTimersByTimeAsync(0);
  };
  record = { push_state: 1, main_teacher: 'Li', main_user_id: 'u_li' };
  await hear('startLive');
  expect([room.isMainTeacher, room.roomInfo.main_teacher]).toEqual([false, 'Li']);
  // The record still names Li, but without a stream that name counts for nothing: the store's
  // `main_teacher` becomes empty and this client may present.
  record.push_state = 0;
  await hear('pauseLive');
  expect([room.isMainTeacher, room.roomInfo.main_teacher]).toEqual([true, '']);
});

test.each<[string, Partial<RoomInfo>, string[]]>([
  ['whose live goes on stays live', {}, []],
  ['whose live the server has stopped learns that', { push_state: 0 }, ['stopped']],
  ['who was overtaken gives the live up', { main_user_id: 'u_li' }, ['lostLive']],
])('after a break, a teacher %s', async (_who, change, expected) => {
  open();
  await run.start();
  await vi.advanceTimersByTimeAsync(0);
  const told: string[] = [];
  for (const event of ['stopped', 'lostLive', 'notPushed'] as const) run.on(event, () => told.push(event));
  Object.assign(record, change);
  // After this event the server's record is compared with the live that this client believes it
  // has. The last column lists the events that must follow, and an unchanged record raises none.
  im.hear('txIm-enter-room');
  await vi.advanceTimersByTimeAsync(0);
  expect(told).toEqual(expected);
});

test('a live that stopped without its teacher takes him off the air, and waits for his return as it was', async () => {
  open();
  await run.start();
  await vi.advanceTimersByTimeAsync(0);
  useMulTeachersModule().setUsingWhiteboard(ownWhiteboard);
  record.push_state = 0;
  im.hear('txIm-enter-room');
  await vi.advanceTimersByTimeAsync(0);
  // He is off the air and off the stage, though he pressed nothing. The later `leave` still tells
  // the server that he has gone, but doesn't touch the whiteboard.
  expect([exitRoom.mock.calls.length, stepOff.mock.calls.length, run.isOut]).toEqual([1, 1, true]);
  await run.leave();
  expect(asked('whiteboard/update_using_whiteboard', 'v2/leave_room')).toEqual([0, 1]);
  // The note of the started live stays, since this live was stopped and not ended.
  expect(LocalStore.getSingleData('hadStartLive')).toMatchObject({ aliveId: 'l_1' });
});

test.each([
  ['paused', false, { aliveId: 'l_1' }],
  ['over', true, undefined],
])(
  'a live that is %s: whether its devices count as tested at the next entry',
  async (_state, hasEnded, started) => {
    open();
    await run.start();
    await run.leave(hasEnded);
    // For a live that is over, `started` is undefined, so the whole expression is undefined too:
    // the note must be gone.
    expect(LocalStore.getSingleData('hadStartLive')).toEqual(started && expect.objectContaining(started));
  },
);

test('a room that has never opened is left at once', async () => {
  open();
  // Without a room record there is nothing to take back at the server, so no request goes out;
  // sound and picture are still left.
  useRoomModule().roomInfo = {};
  await run.leave();
  expect([asked('v2/leave_room', 'stop_live'), exitRoom.mock.calls.length]).toEqual([[0, 0], 1]);
});

test('whoever leaves waits for his last messages, but not for ever', async () => {
  open();
  const logout = vi.spyOn(im, 'logout');
  // These messages never finish, so only the limit of 4000 ms lets `leave` go on. At 3000 ms the
  // logout must still wait, because it would cut off what is being sent; 1000 ms later it must
  // come.
  im.allSent = () => new Promise(() => {});
  void run.leave();
  await vi.advanceTimersByTimeAsync(3000);
  expect(logout).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1000);
  expect(logout).toHaveBeenCalledOnce();
});
