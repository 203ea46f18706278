// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { nextTick } from 'vue';
import { refusal, setPageStage, SILENCE, type Answers, type PageStage } from '@foundation/testing/page-stage';
import { toast } from '@foundation/ui/toast/toast';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import type { OnlineUser } from '../../records';
import { useMulTeachersModule, useRoomModule, useStatusBarModule, useTimersModule } from '../../store';
import type { AvEvents, ImEvents, ImService } from '../contract';
import { roomService } from '../room/room-service';
import { LiveStageService } from './stage-service';

const LIVE = '/_live_client_sever/_live_client/';
const HOST = 'u_host';
const GUEST = 'u_guest';
const person = { id: GUEST, name: 'Guest' };

let server: PageStage;
let im: ImService & { told: string[] };
let camera: string[];
let stage: LiveStageService;
let onStage: string[];

const member = (user_id: string) =>
  ({
    user_id,
    user_name: user_id,
    user_type: 0,
    role_type: user_id === HOST ? 0 : 1,
    on_stage: Number(onStage.includes(user_id)),
    sort: 0,
  }) as OnlineUser;

/** A round table, seen by one of its two teachers. */
async function open(me: string, answers: Answers = {}, room: object = {}): Promise<void> {
  onStage = [HOST];
  server = setPageStage(
    {
      [`${LIVE}online_teacher_list`]: () => [member(HOST), member(GUEST)],
      [`${LIVE}v2/join_live`]: () => void onStage.push(me),
      ...answers,
    },
    { settings: { real_user_id: me, publicClass: '{"alive_id":"l_1","app_id":"shop"}' } },
  );
  setActivePinia(createPinia());
  useRoomModule().setRoomInfo({
    user_id: me,
    is_round_table_on: 1,
    round_table_main_user_id: HOST,
    push_state: 1,
    ...room,
  });
  const told: string[] = [];
  im = Object.assign(new TinyEventEmitter<ImEvents>(), {
    told,
    sendStatusSyncMsg: async (kind: string, _data: object, target?: string) =>
      void told.push(target ? `${kind} ${target}` : kind),
  }) as never;
  camera = [];
  const av = Object.assign(new TinyEventEmitter<AvEvents>(), {
    screen: { stop: () => {} },
    startLocalPreview: (view: HTMLElement) => void camera.push(view.id),
    stopLocalPreview: () => void camera.push('off'),
  });
  const heat = { count: () => {} };
  const sensorsLogService = { click: () => {} };
  stage = new LiveStageService({
    ...{ room: roomService, quorvoTim: im, quorvoTrtc: av },
    ...{ heat, sensorsLogService },
  } as never);
  await stage.refresh();
}

const hear = (kind: keyof ImEvents, from: string, data: object = {}) =>
  im.emit(kind, {
    teacherId: from,
    teacherName: from,
    teacherImg: '',
    targetTeacherId: GUEST,
    ...data,
  } as never);
const asked = (command: string) => server.asked(LIVE + command).length;
const marks = (id: string) => useTimersModule().timerOf(id).left;
const later = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000);

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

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

test('nobody is brought onto the stage who has not asked', async () => {
  await open(GUEST);
  hear('agreeOthersJoinLive', HOST);
  await later(0);
  expect(asked('v2/join_live')).toBe(0);
});

test('an accepted invitation brings the guest onto the stage, and his clock runs', async () => {
  await open(GUEST);
  hear('inviteJoinLive', HOST, { countdown: -1 });
  await later(60);
  expect([useMulTeachersModule().invitation?.name, marks(GUEST).beInviting]).toEqual([HOST, -1]);
  await stage.guest.accept();
  await later(2);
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
  expect([im.told, useTimersModule().timerOf(GUEST).linkLasting]).toEqual([[], undefined]);
  expect(error).toHaveBeenCalledExactlyOnceWith('The stage is full');
});

test('an invitation that nobody answers goes by itself', async () => {
  await open(GUEST);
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
  void stage.devices.switchCamera(false);
  void stage.devices.switchMicrophone(false);
  await later(1);
  void stage.devices.switchMicrophone(true);
  await later(1);
  isGone = false;
  await later(10);
  expect(server.asked(`${LIVE}v2/switch_device`).at(-1)).toMatchObject({ camera_on: '0', mic_on: '1' });
  expect(im.told.at(-1)).toBe('updateOnlineList');
});

test('the camera stays on while its picture moves to another place, and goes back to the one before', async () => {
  await open(GUEST);
  const view = (id: string) => Object.assign(document.createElement('div'), { id });
  const leaveStage = stage.ownPicture.show(view('stage'));
  leaveStage();
  const leaveColumn = stage.ownPicture.show(view('column'));
  await later(0);
  const closeDialog = stage.ownPicture.show(view('dialog'));
  closeDialog();
  await later(0);
  expect(camera).toEqual(['stage', 'column', 'dialog', 'column']);
  useStatusBarModule().iscameraOn = false;
  await nextTick();
  useStatusBarModule().iscameraOn = true;
  await nextTick();
  leaveColumn();
  await later(0);
  expect(camera.slice(4)).toEqual(['off', 'column', 'off']);
});

test('a student is invited only by whoever is on stage, and the teacher is told when he has left', async () => {
  await open(HOST, {
    [`${LIVE}connect/invite_connect`]: () => {
      throw refusal(3);
    },
  });
  const student = { id: 'u_s', name: 'Student' };
  const warning = vi.spyOn(toast, 'warning');
  await stage.inviteStudent(student, 1, '2');
  expect(warning).toHaveBeenCalledExactlyOnceWith('学员已离开直播间，操作无效');
  onStage = [];
  await stage.refresh();
  await stage.inviteStudent(student, 1, '2');
  expect(asked('connect/invite_connect')).toBe(1);
});
