// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { nextTick } from 'vue';
import { refusal, SILENCE, type Answers } from '@foundation/testing/page-stage';
import { dismissConfirm, isConfirmed } from '@foundation/ui/overlays/confirm';
import type { Toast } from '@foundation/ui/toast/notice';
import { toast } from '@foundation/ui/toast/toast';
import { formatDate } from '@foundation/utilities/time';
import { ENGINE_ERRORS } from '@platform/av-engine/errors';
import type { RoomInfo } from '../../records';
import {
  useMeetingListModule,
  useMulTeachersModule,
  usePublicClassStore,
  useStatusBarModule,
  useTimersModule,
} from '../../store';
import { LIVE, openLive, teacher, type FakeIm } from '../../testing/open-live';
import { useStageNotices } from '../../views/stage/use-stage-notices';
import type { ImEvents } from '../contract';
import { LiveStageService } from './stage-service';

const HOST = 'u_host';
const GUEST = 'u_guest';
const person = { id: GUEST, name: 'Guest' };

/**
 * `open` fills these anew for the test that calls it, so helpers such as `hear` and `asked` work
 * only after it.
 */
let live: ReturnType<typeof openLive>;
let im: FakeIm;
let camera: string[];
let stage: LiveStageService;
/**
 * Who is on stage according to the server. A change here reaches the store only with the next list
 * that is loaded, so tests that alter it refresh or let a message do so.
 */
let onStage: string[];

/**
 * Reads `onStage` when called, not when the test is set up, so a list built later shows the places
 * as they are then.
 */
const member = (user_id: string) =>
  teacher(user_id, { role_type: user_id === HOST ? 0 : 1, on_stage: Number(onStage.includes(user_id)) });

/** A round table, seen by one of its two teachers. */
async function open(me: string, answers: Answers = {}, room: Partial<RoomInfo> = {}): Promise<void> {
  // Set before `openLive`, because the answers below read it and the first `refresh` already asks
  // for the list.
  onStage = [HOST];
  camera = [];
  live = openLive({
    userId: me,
    room: { is_round_table_on: 1, round_table_main_user_id: HOST, push_state: 1, ...room },
    answers: {
      // A function, so that a request gets a freshly built list. A test's own `answers` come after
      // these two and replace them under the same key.
      [`${LIVE}online_teacher_list`]: () => [member(HOST), member(GUEST)],
      // A join that succeeds changes the server's side at once; the next list then shows the
      // teacher on stage.
      [`${LIVE}v2/join_live`]: () => void onStage.push(me),
      ...answers,
    },
    services: {
      notices: { isConfirmed, dismissConfirm },
      quorvoTrtc: {
        // Records the id of the view in place of a picture. `ownPicture.open()` passes null and
        // would throw here; `draw` calls this with a view.
        startLocalPreview: (view) => void camera.push(view!.id),
        stopLocalPreview: () => void camera.push('off'),
      },
    },
  });
  im = live.im;
  stage = new LiveStageService(live.services);
  // The stage needs the services for its own construction, so it can join them only afterwards,
  // and must do so before the notices are entered.
  Object.assign(live.services, { stage });
  live.enter(useStageNotices);
  // The baseline: `followTeachers` meets an empty list before this one and reports no news. Later
  // changes in a test are compared with it.
  await stage.refresh();
}

/**
 * Addressed to the guest unless `data` names another `targetTeacherId`; `data` is spread last and
 * wins over the defaults.
 */
const hear = (kind: keyof ImEvents, from: string, data: object = {}) =>
  im.hear(kind, { teacherId: from, teacherName: from, teacherImg: '', targetTeacherId: GUEST, ...data });
const asked = (command: string) => live.asked(LIVE + command).length;
const marks = (id: string) => useTimersModule().timerOf(id).left;
/**
 * Moves the fake clock and lets promises go on between timers. `later(0)` thus runs what is due
 * now, such as the `setTimeout` without a delay in `OwnPicture.show`.
 */
const later = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000);

// Must come before `open`, so that timers started by the services are already on the clock that
// `later` moves.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  // Questions are found by the text of the page, so one left open would be counted in the next
  // test.
  document.body.replaceChildren();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

// `meanwhile` happens between the application and the host's answer. The usual time is 30 seconds:
// an agreement after 31 still counts, one after 40 does not.
test.each<[string, () => Promise<unknown>, number]>([
  ['in time', async () => {}, 1],
  ['just after the time has run out', () => later(31), 1],
  ['long after', () => later(40), 0],
  ['after a withdrawal', () => stage.guest.cancelApplication(), 0],
])('a guest who has applied comes on stage when the host agrees %s', async (_when, meanwhile, joins) => {
  await open(GUEST);
  await stage.guest.apply();
  expect(im.told).toEqual([`requestJoinLive ${GUEST}`]);
  await meanwhile();
  hear('agreeOthersJoinLive', HOST);
  await later(0);
  expect(asked('v2/join_live')).toBe(joins);
});

test('the seconds of an invited student outlive a failed look at the list', async () => {
  let isGone = true;
  const invited_at = formatDate('yyyy-MM-dd hh:mm:ss');
  const student = { user_id: 'u_li', connect_state: 1, connect_type: 2, invited_at };
  await open(HOST, {
    [`${LIVE}connect/connecting_user_list`]: () => {
      if (isGone) throw SILENCE;
      return { list: [student], total: 1 };
    },
  });
  im.hear('invite_connect', { timeout: 30_000 });
  await later(1);
  isGone = false;
  im.hear('updateOnlineList');
  await later(1);
  // About two of the 30 seconds have passed, so some 28 should be left. The bound of 20 allows for
  // `invited_at` being cut to whole seconds.
  expect(useMeetingListModule().countdownTimers.u_li).toBeGreaterThan(20);
  useMeetingListModule().updateOnStageList([]);
});

test('a teacher whose live ends while he comes on stage leaves it again, and stays off', async () => {
  const run = { isOut: false };
  await open(HOST, {
    [`${LIVE}v2/join_live`]() {
      onStage.push(HOST);
      // The live ends before `userJoinLive` has returned, so `join` passes its first check of
      // `isOut`, fails the second and goes to `stepOff`.
      run.isOut = true;
    },
    [`${LIVE}v2/quit_live`]: () => void (onStage = []),
  });
  // Replaces a property of the object that the stage holds, and `join` reads `run` from it at each
  // call. The answer above changes this same `run`.
  Object.assign(live.services, { run });
  // `open` puts the host on stage, and `join` returns at once for someone who is there already.
  onStage = [];
  await stage.refresh();
  await stage.join();
  expect([asked('v2/join_live'), asked('v2/quit_live'), onStage]).toEqual([1, 1, []]);
  // Now `isOut` holds from the start, so no second request goes out.
  await stage.join();
  expect(asked('v2/join_live')).toBe(1);
});

test.each([
  ['have moved', true],
  ['stand as before', false],
])('the order of the pictures when its answer is lost, though they %s', async (_what, isDone) => {
  // The host starts with 0 and the guest with 1. Moving the host to 2 gives guest, host, which is
  // the order asked for.
  const places = new Map([HOST, GUEST].map((id, sort) => [id, sort]));
  await open(HOST, {
    [`${LIVE}online_teacher_list`]: () => [HOST, GUEST].map((id) => teacher(id, { sort: places.get(id)! })),
    [`${LIVE}update_sort`]() {
      if (isDone) places.set(HOST, 2);
      // Thrown in both cases, after the change if there is one. `order` can tell them apart only
      // by loading the list: "u_guest,u_host" matches the wish, "u_host,u_guest" does not and is
      // reported as failed.
      throw SILENCE;
    },
  });
  const failed = vi.fn();
  stage.on('failed', failed);
  await stage.order([GUEST, HOST]);
  expect(failed).toHaveBeenCalledTimes(isDone ? 0 : 1);
});

test('nobody is brought onto the stage who has not asked', async () => {
  await open(GUEST);
  hear('agreeOthersJoinLive', HOST);
  await later(0);
  expect(asked('v2/join_live')).toBe(0);
});

test('an accepted invitation brings the guest onto the stage, and his clock runs', async () => {
  await open(GUEST);
  hear('inviteJoinLive', HOST, { countdown: -1 });
  // Twice the usual 30 seconds: -1 passes through `answerTime` unchanged and means no limit, so
  // the invitation still stands.
  await later(60);
  expect([useMulTeachersModule().invitation?.name, marks(GUEST).beInviting]).toEqual([HOST, -1]);
  await stage.guest.accept();
  await later(2);
  // The order matters: `join` tells the others once the server has let the guest in, and the
  // agreement follows. Sent first, it would promise the host a guest who may yet be refused.
  expect(im.told).toEqual(['updateOnlineList', `agreeJoinLive ${GUEST}`]);
  expect(useMulTeachersModule().invitation).toBeUndefined();
  expect(useTimersModule().timerOf(GUEST).linkLasting).toBe(2);
});

test('a join that the server refuses starts no clock, and the host hears of no agreement', async () => {
  await open(GUEST, {
    [`${LIVE}v2/join_live`]: () => {
      throw refusal(1, 'The stage is full');
    },
  });
  const error = vi.spyOn(toast, 'error');
  hear('inviteJoinLive', HOST, { countdown: 20 });
  await stage.guest.accept();
  await later(2);
  // `join` throws before `tellOthers`, so nothing is sent, and as no list shows the guest on
  // stage, `beginLink` does not start his clock.
  expect([im.told, useTimersModule().timerOf(GUEST).linkLasting]).toEqual([[], undefined]);
  expect(error).toHaveBeenCalledExactlyOnceWith('The stage is full');
});

test.each([
  ['ends', true],
  ['stays, should the server refuse', false],
])('with the link of a guest the page that he shows %s', async (_what, isDone) => {
  const endAbandoned = vi.fn(async () => {});
  await open(HOST, {
    [`${LIVE}v2/quit_live`]() {
      if (!isDone) throw refusal(1);
    },
  });
  // Confirms at once, so no dialog waits. This reaches the host's part through the shared
  // `services`; the guest's part was handed its `notices` when it was built and would keep the
  // former ones.
  Object.assign(live.services, {
    notices: { isConfirmed: async () => true },
    presentation: { endAbandoned },
  });
  await stage.host.endLink(person);
  expect(endAbandoned).toHaveBeenCalledTimes(isDone ? 1 : 0);
});

test('an invitation that nobody answers goes by itself', async () => {
  await open(GUEST);
  // The same message for another teacher must leave no invitation here, since it is meant for
  // `targetTeacherId` alone.
  hear('inviteJoinLive', HOST, { countdown: 5, targetTeacherId: 'u_other' });
  expect(useMulTeachersModule().invitation).toBeUndefined();
  hear('inviteJoinLive', HOST, { countdown: 5 });
  await later(5);
  expect([useMulTeachersModule().invitation, marks(GUEST).inviteTimeout]).toEqual([undefined, 4]);
});

test('the host sees each applicant once, until answer, withdrawal or the end of his time', async () => {
  await open(HOST);
  const listed = () => useMulTeachersModule().applyUsers.length;
  hear('requestJoinLive', GUEST, { countdown: 10 });
  await later(8);
  // Eight of the ten seconds are gone. The repeated request adds no second entry but sets the time
  // back to 10, so the applicant stays until ten seconds from now.
  hear('requestJoinLive', GUEST, { countdown: 10 });
  expect([listed(), marks(GUEST).appling]).toEqual([1, 10]);
  await later(11);
  expect(listed()).toBe(0);
  hear('requestJoinLive', GUEST);
  await stage.host.agree(person);
  expect([listed(), im.told]).toEqual([0, [`agreeOthersJoinLive ${GUEST}`]]);
  hear('requestJoinLive', GUEST);
  hear('applyCanceled', GUEST);
  expect(listed()).toBe(0);
});

test('the server hears of the latest devices once the network is back', async () => {
  let isGone = true;
  await open(GUEST, {
    [`${LIVE}v2/switch_device`]: () => {
      if (isGone) throw SILENCE;
    },
  });
  const warning = vi.spyOn(toast, 'warning');
  void stage.devices.switchCamera(false);
  void stage.devices.switchMicrophone(false);
  await later(1);
  // While the network is away the microphone goes off and on again; the camera stays off. The last
  // request must carry both final states, not replay the steps.
  void stage.devices.switchMicrophone(true);
  await later(1);
  isGone = false;
  await later(10);
  // Attempts that got no answer are recorded too, hence the look at the last one instead of a
  // count.
  expect(live.asked(`${LIVE}v2/switch_device`).at(-1)).toMatchObject({ camera_on: '0', mic_on: '1' });
  expect(im.told.at(-1)).toBe('updateOnlineList');
  expect(warning).not.toHaveBeenCalled();
});

test('devices that another computer of the teacher has told otherwise are told again, not without a pause', async () => {
  await open(HOST);
  const told = () => asked('v2/switch_device');
  // The server’s list goes on to say that the camera is on.
  void stage.devices.switchCamera(false);
  await later(1);
  // The switch itself and one correction, because the list contradicts it. The contradiction
  // remains, yet no third request follows within this second.
  expect(told()).toBe(2);
  await later(3);
  await stage.refresh();
  await later(0);
  expect(told()).toBe(3);
});

test('the picture goes with the last camera and comes back with the next one, unless nobody wants it', async () => {
  await open(GUEST);
  const bar = useStatusBarModule();
  const isOnAfter = async (act: () => Promise<void>) => {
    // Not awaited: the state is read after one turn, whether or not the request behind the act has
    // been answered.
    void act();
    await later(0);
    return bar.iscameraOn;
  };
  const lose = () => stage.devices.followCamera(false);
  const find = () => stage.devices.followCamera(true);
  expect(await isOnAfter(lose)).toBe(false);
  // There is none that could be turned on.
  expect(await isOnAfter(() => stage.devices.switchCamera(true))).toBe(false);
  // The loss did not cancel his wish for a picture, so the camera comes on again by itself.
  expect(await isOnAfter(find)).toBe(true);
  expect(await isOnAfter(() => stage.devices.switchCamera(false))).toBe(false);
  // This time he had turned it off himself before the camera went, so its return must not turn it
  // on.
  await isOnAfter(lose);
  expect(await isOnAfter(find)).toBe(false);
});

test('no notice says that a camera is on which turns out not to work', async () => {
  await open(GUEST);
  const tell = vi.spyOn(toast, 'success');
  // The camera is on after `open`; it goes off first so that turning it on is a change with a
  // notice of its own, the last one recorded.
  void stage.devices.switchCamera(false);
  void stage.devices.switchCamera(true);
  const notice = tell.mock.results.at(-1)!.value as Toast;
  expect(notice.visible).toBe(true);
  live.services.quorvoTrtc.devices.emit('onError', ENGINE_ERRORS.cameraInUse);
  await nextTick();
  expect(notice.visible).toBe(false);
});

test('the camera stays on while its picture moves to another place, and goes back to the one before', async () => {
  await open(GUEST);
  const view = (id: string) => Object.assign(document.createElement('div'), { id });
  const leaveStage = stage.ownPicture.show(view('stage'));
  leaveStage();
  // Comes in the same turn as `leaveStage`, whose delayed `draw` then finds the column already
  // shown and does nothing. That is why no "off" stands between "stage" and "column".
  const leaveColumn = stage.ownPicture.show(view('column'));
  await later(0);
  const closeDialog = stage.ownPicture.show(view('dialog'));
  closeDialog();
  await later(0);
  expect(camera).toEqual(['stage', 'column', 'dialog', 'column']);
  useStatusBarModule().iscameraOn = false;
  // The watcher must run between the two changes. Off and on within one tick would look like no
  // change, and neither "off" nor the second "column" would be recorded.
  await nextTick();
  useStatusBarModule().iscameraOn = true;
  await nextTick();
  leaveColumn();
  await later(0);
  expect(camera.slice(4)).toEqual(['off', 'column', 'off']);
});

test.each([
  ['application', 'invitation'],
  ['invitation', 'application'],
])('an %s and the %s that crosses it are an agreement', async (first) => {
  await open(GUEST);
  if (first === 'application') await stage.guest.apply();
  hear('inviteJoinLive', HOST, { countdown: 20 });
  // Nobody calls `accept` in either case: the second of the two crossing messages is enough for
  // the join.
  if (first === 'invitation') await stage.guest.apply();
  await later(0);
  expect([useMulTeachersModule().invitation, asked('v2/join_live')]).toEqual([undefined, 1]);
  expect(im.told.at(-1)).toBe(`agreeJoinLive ${GUEST}`);
});

test.each([
  ['comes on stage', true, '讲师“u_guest”已连麦'],
  ['never comes', false, '“u_guest”未能连麦，请重试'],
])('the host hears what became of an accepted guest who %s', async (_what, comes, text) => {
  await open(HOST);
  // Both kinds are watched, so a success followed by a late warning, or the reverse, would show as
  // a second text.
  const told = (['success', 'warning'] as const).map((kind) => vi.spyOn(toast, kind));
  hear('requestJoinLive', GUEST);
  await stage.host.agree({ id: GUEST, name: GUEST });
  expect(marks(GUEST).joining).toBeGreaterThan(0);
  if (comes) onStage.push(GUEST);
  hear('updateOnlineList', GUEST);
  // Long enough for the wait for an accepted guest to run out; one who has come must cause no
  // warning by then.
  await later(20);
  expect(told.flatMap(({ mock }) => mock.calls.flat())).toEqual([text]);
});

test('an invitation that did not get through waits for nobody', async () => {
  await open(HOST);
  im.isCutOff = true;
  await stage.host.invite(person);
  // No mark remains, so no countdown runs for an invitation that the guest has never received.
  expect(marks(GUEST)).toEqual({});
});

test.each([
  ['comes back', [], 1],
  ['leaves it to another teacher who is there', [HOST], 0],
])('a presenter whom a late answer took off the stage of his live %s', async (_what, others, joins) => {
  // Without a round table, `bringPresenter` goes by a running lesson and an otherwise empty stage
  // instead of by who is host.
  await open(GUEST, {}, { is_round_table_on: 0, round_table_main_user_id: '' });
  onStage = others;
  usePublicClassStore().lessonState = 1;
  // The list now has this teacher present but not on stage. With nobody else there `isMissing`
  // turns true and he joins; with the host on stage it stays false.
  await stage.refresh();
  await later(0);
  expect([asked('v2/join_live'), onStage]).toEqual([joins, joins ? [GUEST] : others]);
});

test.each([
  ['whom the server took off the stage may ask for his place', async () => {}, true],
  ['whose link the host has ended is not asked', async () => hear('inviteQuitLive', HOST), false],
])('after a break, a guest %s', async (_who, meanwhile, isAsked) => {
  await open(GUEST);
  await stage.join();
  await meanwhile();
  // The server drops him without a message, so `belongsOnStage` stays true and `comeBack` asks.
  // After the host's `inviteQuitLive` it is false, and `comeBack` returns at once.
  onStage = [HOST];
  await stage.refresh();
  // Not awaited, as the question stays open until somebody answers it.
  void stage.comeBack();
  await later(0);
  expect(document.body.textContent.includes('你已离开连麦')).toBe(isAsked);
});

test.each([
  ['keeps his place', [HOST, GUEST], [HOST, GUEST], '主讲人已离开直播间'],
  ['has lost his place', [], [], '主讲人已离开直播间，连麦已结束'],
  ['loses his place a moment later', [HOST, GUEST], [], '主讲人已离开直播间，连麦已结束'],
])('a guest who %s is told when the host leaves', async (_what, left, leftLater, text) => {
  await open(GUEST);
  await stage.join();
  const warning = vi.spyOn(toast, 'warning');
  onStage = left;
  // The list may come first, and without the host.
  useMulTeachersModule().setOnlineUsers([member(GUEST)]);
  await later(0);
  live.av.emit('onRemoteUserLeaveRoom', { uid: HOST, reason: 0 });
  // In the third case the guest is still on stage here, and `loseHost` is waiting in `until`. The
  // list that follows takes him off and decides the text.
  await later(1);
  onStage = leftLater;
  hear('updateOnlineList', HOST);
  await later(5);
  expect(warning.mock.calls.flat()).toEqual([text]);
});

test('however often the host asks for a camera, the guest has one question, and none off the stage', async () => {
  await open(GUEST);
  await stage.join();
  // Splitting by the text gives one part more than there are questions.
  const questions = () => document.body.textContent.split('主讲人邀请你开启摄像头').length - 1;
  for (const cameraOn of [1, 1]) hear('switchOthersCamera', HOST, { cameraOn });
  await later(0);
  expect(questions()).toBe(1);
  onStage = [HOST];
  await stage.refresh();
  expect(questions()).toBe(0);
});

test('viewers who come and go have the list loaded once in a while', async () => {
  await open(HOST);
  const before = asked('online_teacher_list');
  // Sixty events in three seconds. Viewers are not on the list of teachers, so their leaving takes
  // the early return in `followRoom`: a rate-limited refresh and no entry in `leaveUsers`.
  for (let viewer = 0; viewer < 30; viewer += 1) {
    live.av.emit('onRemoteUserEnterRoom', `u_s${viewer}`);
    live.av.emit('onRemoteUserLeaveRoom', { uid: `u_s${viewer}`, reason: 0 });
    await later(0.1);
  }
  await later(5);
  expect(asked('online_teacher_list') - before).toBe(2);
  expect(useMeetingListModule().leaveUsers).toEqual([]);
});

test('the host hears of teachers who come and go, with a dot at the closed list', async () => {
  await open(HOST);
  const warning = vi.spyOn(toast, 'warning');
  const online = [member(HOST), member('u_li')];
  // Compared with the first list, u_li is new and u_guest is missing. `tellNews` reports arrivals
  // before departures, which fixes the order of the two texts.
  useMulTeachersModule().setOnlineUsers(online);
  await later(0);
  expect(warning.mock.calls.flat()).toEqual(['讲师“u_li”进入了直播间', '讲师“u_guest”离开了直播间']);
  expect(useMulTeachersModule().moreIncome).toBe(true);
  useMeetingListModule().toggleShowMeetingList();
  expect(useMulTeachersModule().moreIncome).toBe(false);
});

const student = { id: 'u_s', name: 'Student' };

test('a student is invited only by whoever is on stage, and the teacher is told when he has left', async () => {
  await open(HOST, {
    [`${LIVE}connect/invite_connect`]: () => {
      throw refusal(3);
    },
  });
  const warning = vi.spyOn(toast, 'warning');
  await stage.inviteStudent(student, 1, '2');
  expect(warning).toHaveBeenCalledExactlyOnceWith('学员已离开直播间，操作无效');
  onStage = [];
  // Now the host is off the stage, so the second invitation must end before any request; the count
  // stays at the one that was refused.
  await stage.refresh();
  await stage.inviteStudent(student, 1, '2');
  expect(asked('connect/invite_connect')).toBe(1);
});

test('a student who has applied just before he is invited is asked about as he applied', async () => {
  await open(HOST);
  // He applied with mode 2 and is invited with mode 1; the question must follow his application.
  useMeetingListModule().updateApplyList([{ user_id: student.id, connect_mode: 2 } as never]);
  void stage.inviteStudent(student, 1, 1);
  await later(0);
  expect(document.body.textContent).toContain('语音');
});

test('who waits for a student reads no more of it once he is linked', async () => {
  await open(HOST);
  const tell = vi.spyOn(toast, 'success');
  await stage.students.agree(student);
  const notice = tell.mock.results.at(-1)!.value as Toast;
  // The notice is matched by the student's name, so another student's link leaves it standing.
  im.hear('updateOnlineList', { ext_desc: 'connect_success', from_user_name: 'Other' });
  expect(notice.visible).toBe(true);
  im.hear('updateOnlineList', { ext_desc: 'connect_success', from_user_name: student.name });
  expect(notice.visible).toBe(false);
});

// The number is the state that the server gives for the student once the order's answer is lost.
// The same state can mean opposite things: 1 proves an invitation but shows that an agreement or a
// refusal did not take effect.
test.each<[string, () => Promise<unknown>, number, boolean]>([
  ['agree-applied', () => stage.students.agree(student), 2, true],
  ['agree-applied', () => stage.students.agree(student), 1, false],
  ['refuse_apply_connect', () => stage.students.refuse(student), 0, true],
  ['refuse_apply_connect', () => stage.students.refuse(student), 1, false],
  ['invite_connect', () => stage.inviteStudent(student, 1, 1), 1, true],
  ['cancel_invite_connect', () => stage.students.cancelInvite(student), 0, true],
])(
  'whether an order about a student without an answer has failed is told by his state: %s',
  async (command, order, connect_state, isDone) => {
    await open(HOST, {
      [`${LIVE}connect/${command}`]: () => {
        throw SILENCE;
      },
      '/_alive/client/get_user_status': () => ({ connect_state }),
    });
    const warning = vi.spyOn(toast, 'warning');
    // An order may also reject; what counts here is whether a warning was shown.
    await order().catch(() => {});
    expect(warning).toHaveBeenCalledTimes(isDone ? 0 : 1);
  },
);

test('who asks for the list, and whose request is lost, waits for the one that came after it', async () => {
  let requests = 0;
  await open(HOST, {
    [`${LIVE}online_teacher_list`]: async () => {
      requests += 1;
      // The first is the entry's.
      if (requests === 2) throw SILENCE;
      if (requests === 3) await new Promise((done) => setTimeout(done, 1000));
      return [member(HOST), member(GUEST)];
    },
  });
  const seen: string[][] = [];
  // Notes the stage at the moment this first promise resolves. Had it resolved when its own
  // request was lost, the guest would be absent.
  const lost = stage.refresh().then(() => seen.push([...useMulTeachersModule().getOnStageUserIds]));
  onStage.push(GUEST);
  // Becomes `newestList`, so the first call, on failing, waits for this one. Its answer takes a
  // second and already includes the guest.
  void stage.refresh();
  await later(5);
  await lost;
  expect(seen).toEqual([[HOST, GUEST]]);
});
