/*
 * Exercises the stores of a live through their actions and reads the results back through getters
 * and state. A live is opened anew before each test, so a test patches in only what it needs, such
 * as a round table, a list of users or a fixed time. The tests of clocks swap in fake timers, move
 * them by hand and give the real ones back at their end.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { computed } from 'vue';
import type { SharedKind } from '@common/live-picture';
import { MixModes, type MixMode } from '../constants/streams';
import type { CoursewareInUse } from '../records';
import { openLive, OWN_ID, teacher } from '../testing/open-live';
import {
  filterDaviv,
  useMeetingListModule,
  useMulTeachersModule,
  usePublicClassStore,
  useRoomModule,
  useStatusBarModule,
  useTimersModule,
} from '.';

// `void` drops the result of `openLive`: Vitest would wait for a returned promise and run a
// returned function as clean-up.
beforeEach(() => void openLive());

// The order of the calls matters. Templates 0 to 3 keep the initial camera of 480 × 270, so its
// left edge is at 1920 − 480 = 1440 or at 0. Templates 4 and 5 write 519 × 290 into the store, and
// the next call hands that size to the layout again, which is why template 2 then shows the larger
// camera in its corner.
test('each template places camera and shared stream; the size of a middle one stays for the corners', () => {
  const bar = useStatusBarModule();
  const choose = (template: number) => {
    bar.positionTemplate = template;
    bar.updateMixinPosition();
    return Object.values(bar.getPositionParams);
  };
  expect([0, 1, 2, 3].map(choose)).toEqual([
    [1440, 810, 480, 270, 0, 0, 1920, 1080],
    [0, 810, 480, 270, 0, 0, 1920, 1080],
    [0, 0, 480, 270, 0, 0, 1920, 1080],
    [1440, 0, 480, 270, 0, 0, 1920, 1080],
  ]);
  // Side by side the widths fill the canvas, 519 + 1401 = 1920, and each picture is centred in
  // height: (1080 − 290) / 2 = 395 and (1080 − 784) / 2 = 148.
  expect(choose(4)).toEqual([0, 395, 519, 290, 519, 148, 1401, 784]);
  expect(choose(5)).toEqual([1401, 395, 519, 290, 0, 148, 1401, 784]);
  expect(choose(2)).toEqual([0, 0, 519, 290, 0, 0, 1920, 1080]);
});

// Courseware goes out as the whiteboard's stream, so `board` and `course` both give kind 1 and the
// board's id; only the mode tells them apart. Switching the camera off changes the mode but not
// the appended stream, which stays 0 when nothing is shared.
test.each<[SharedKind | undefined, boolean, number, string | null, MixMode]>([
  [undefined, true, 0, null, 'camera'],
  [undefined, false, 0, null, 'empty'],
  ['screen', true, 2, 'u_other', 'camera_screen'],
  ['board', false, 1, 'tic_1', 'board'],
  ['course', true, 1, 'tic_1', 'camera_course'],
])('%s, camera %s: what viewers are to see', (shared, iscameraOn, appendStream, appendStreamId, mode) => {
  const bar = useStatusBarModule();
  // Without a round table the screen would count as the own one and carry the own user id instead
  // of `u_other`.
  useRoomModule().setRoomInfo({ is_round_table_on: 1 });
  useMulTeachersModule().$patch({
    boardId: 'tic_1',
    onlineUsers: [teacher('u_other', { user_type: 2 })],
  });
  bar.$patch({ shared, iscameraOn });
  expect(bar.getUpdateTemplateParam).toMatchObject({ appendStream, appendStreamId });
  expect([bar.getCurrentMode, bar.mixin]).toEqual([mode, MixModes[mode]]);
});

test('a board that tries again has failed after five seconds, unless it succeeds', () => {
  vi.useFakeTimers();
  const bar = useStatusBarModule();
  bar.setBoardState('retry');
  vi.advanceTimersByTime(4000);
  // Success after four seconds has to clear the pending timer. Six more seconds pass the
  // five-second limit, so a timer left running would turn the 2 into a 4.
  bar.setBoardState('success');
  vi.advanceTimersByTime(6000);
  expect(bar.boardState).toBe(2);
  bar.setBoardState('retry');
  vi.advanceTimersByTime(5000);
  expect(bar.boardState).toBe(4);
  vi.useRealTimers();
});

test('heat as it is shown, which never falls', () => {
  const room = useRoomModule();
  // From 10,000 on, heat is shown in units of ten thousand with one decimal: 12,345 becomes 1.2w.
  // Above 9999 units the text stays at 9999w without a decimal.
  const shown = [9999, 10_000, 12_345, 9999 * 10_000, 9999 * 10_000 + 1].map((heat) => {
    room.setLiveHot(heat);
    return room.getLiveHot;
  });
  expect(shown).toEqual([9999, '1.0w', '1.2w', '9999.0w', '9999w']);
  room.setLiveHot(5);
  expect(room.liveHot).toBe(9999 * 10_000 + 1);
});

// The ids on stage follow `sort`, not the order of the list, and the own id appears once although
// the own screen has an entry of its own.
test('on stage are teachers, linked students and their streams, each counted where it belongs', () => {
  const teachers = useMulTeachersModule();
  teachers.setOnlineUsers([
    teacher('u_other', { role_type: 0, sort: 2 }),
    teacher(OWN_ID, { on_stage: 1, sort: 1 }),
    teacher('u_s1', { role_type: 2, connect_state: 3, sort: 3 }),
    teacher('u_s2', { role_type: 2, on_stage: 0, connect_type: 2 }),
    teacher('u_s3', { role_type: 2, on_stage: 0, connect_type: 1, connect_state: 2 }),
    teacher(OWN_ID, { user_type: 2 }),
  ]);
  // Something that isn't a list leaves the former users in place, so the expectations below still
  // see the six entries.
  teachers.setOnlineUsers('nonsense');
  expect(teachers.getOnStageUserIds).toEqual([OWN_ID, 'u_other', 'u_s1']);
  expect([teachers.onStageCount, teachers.getOnSeatCount]).toEqual([2, 5]);
  expect([teachers.onStage, teachers.othersOnStage, teachers.sharingMyScreen]).toEqual([true, true, true]);
});

// The selection is kept as an id, so it must be settled again whenever the list changes: without
// `b` it moves to `a`, and an empty list leaves nothing selected.
test('a selected document that was closed gives way to the first one', () => {
  const store = usePublicClassStore();
  const files = ['a', 'b'].map((file_id) => ({ file_id }) as CoursewareInUse);
  store.syncUsingCourseware(files);
  store.selectedFileId = 'b';
  expect(store.coursewareSelected?.file_id).toBe('b');
  store.syncUsingCourseware(files.slice(0, 1));
  expect([store.selectedFileId, store.coursewareSelected?.file_id]).toEqual(['a', 'a']);
  store.syncUsingCourseware();
  expect(store.coursewareSelected).toBeUndefined();
});

// The word for courseware occurs twice in this sentence, so replacing only its first occurrence
// would fail here.
test('an enterprise live speaks of files all through a sentence', () => {
  const text = '请选中课件或上传课件';
  expect(filterDaviv(text)).toBe(text);
  usePublicClassStore().isDaviv = true;
  expect(filterDaviv(text)).toBe('请选中文件或上传文件');
});

// The server's time is compared with the moment of its answer, ten seconds ago. Compared with the
// present it would give a lead of about ten seconds. The fraction of a second lost by rounding
// down must not count either.
test('an answer that had to wait for the entry makes the clock of this computer no faster', () => {
  const room = useRoomModule();
  const answeredAt = Date.now() - 10_000;
  room.setRoomInfo({ now_at: Math.floor(answeredAt / 1000) }, answeredAt);
  expect(room.clockLead).toBe(0);
});

test('linked students have a clock, waiting ones a countdown that a poll never starts', () => {
  // This computer is an hour ahead of the server.
  vi.useFakeTimers({ now: new Date(2027, 0, 1, 13, 0, 0) });
  useRoomModule().setRoomInfo({ now_at: new Date(2027, 0, 1, 12, 0, 0).getTime() / 1000 });
  const list = useMeetingListModule();
  const entries = [
    { user_id: 'linked', connect_state: 3, connect_type: 1, connected_at: '2027-01-01 11:58:30' },
    { user_id: 'invited', connect_state: 1, connect_type: 2, invited_at: '2027-01-01 12:00:00' },
  ] as Parameters<typeof list.updateOnStageList>[0];
  list.updateOnStageList(entries);
  // The link began at 11:58:30 and the server's clock says 12:00:00, hence 90 seconds. The
  // invitation gets no countdown, because this call brings no duration.
  expect([list.stageTimers, list.countdownTimers]).toEqual([{ linked: 90 }, {}]);
  list.updateOnStageList(entries, 2000);
  expect(list.countdownTimers).toEqual({ invited: 2 });
  // Lists that come all the time don't hold up the clocks.
  for (let times = 0; times < 5; times += 1) {
    // Each step is shorter than a second. If a new list restarted the clocks, none would ever
    // tick; instead 5 × 800 ms add four seconds, 90 to 94, and the countdown of 2 stops at 0.
    vi.advanceTimersByTime(800);
    list.updateOnStageList(entries);
  }
  expect([list.stageTimers, list.countdownTimers]).toEqual([{ linked: 94 }, { invited: 0 }]);
  // The server's clock is put forward by ten minutes.
  list.updateOnStageList([
    { user_id: 'linked', connect_state: 3, connect_type: 1, connected_at: '2027-01-01 12:10:04' },
  ] as typeof entries);
  // The link now seems to begin in the future, and its clock shows 0 rather than a negative
  // number.
  expect(list.stageTimers).toEqual({ linked: 0 });
  list.updateOnStageList([]);
  expect(vi.getTimerCount()).toBe(0);
  vi.useRealTimers();
});

// The two times lie an hour before and seven hours after this computer's clock. Both give 20
// seconds, so the countdown must come from the duration handed over, not from the text of
// `invited_at`.
test('an invitation from a server in another time zone has its whole time', () => {
  vi.useFakeTimers({ now: new Date(2027, 0, 1, 13, 0, 0) });
  useRoomModule().setRoomInfo({ now_at: Date.now() / 1000 });
  const list = useMeetingListModule();
  for (const invited_at of ['2027-01-01 12:00:00', '2027-01-01 20:00:00']) {
    const entry = { user_id: invited_at, connect_state: 1, connect_type: 2, invited_at };
    list.updateOnStageList([entry as Parameters<typeof list.updateOnStageList>[0][0]], 20_000);
    expect(list.countdownTimers).toEqual({ [invited_at]: 20 });
  }
  list.updateOnStageList([]);
  vi.useRealTimers();
});

test('a timer runs out once, and one that starts again begins anew', () => {
  vi.useFakeTimers();
  const module = useTimersModule();
  const callback = vi.fn();
  module.addTimer({ uid: 'u_1', name: 'inviting', countdown: 3, callback });
  vi.advanceTimersByTime(2000);
  // Starting the same name again replaces the first clock. That one would have ended after three
  // seconds; four seconds in, the new one still has 1 left and the callback hasn't run.
  module.addTimer({ uid: 'u_1', name: 'inviting', countdown: 3, callback });
  // A computed value keeps its cache until a reactive write, so this also proves that the ticks
  // change the store's own reactive object.
  const shown = computed(() => module.timers.u_1?.left.inviting);
  expect(shown.value).toBe(3);
  vi.advanceTimersByTime(2000);
  expect([shown.value, callback.mock.calls.length]).toEqual([1, 0]);
  vi.advanceTimersByTime(5000);
  expect([module.timers.u_1?.left.inviting, callback.mock.calls.length]).toEqual([0, 1]);
  // A countdown of -1 is stored as it is and starts no interval, hence no timer is left.
  module.addTimer({ uid: 'u_1', name: 'inviting', countdown: -1, callback });
  expect([module.timers.u_1?.left.inviting, vi.getTimerCount()]).toEqual([-1, 0]);
  expect(() => module.addTimer({ uid: '', name: 'inviting' })).toThrow('uid and name should not be empty.');
  vi.useRealTimers();
});
