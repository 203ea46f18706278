import { createPinia, setActivePinia } from 'pinia';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { steadyNow } from '@common/steady-time';
import type { MemberRecord } from '@common/records';
import { LocalChatKinds } from '../constants';
import { installFakeShell, type FakeShell } from '@foundation/testing/fake-shell';
import {
  runStoreEffects,
  useAnswerMachineModule,
  useClassGlobalModule,
  useOperateAuthModule,
  usePersonalInfoModule,
  useRootStore,
  useStudentModule,
  useToolsModule,
  useUsersModule,
  type DiscussMessage,
} from '.';

let shell: FakeShell;

beforeEach(() => {
  vi.useFakeTimers();
  shell = installFakeShell();
  setActivePinia(createPinia());
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const member = (user_id: string, fields: Partial<MemberRecord> = {}) =>
  ({ user_id, user_name: user_id, role: 1, is_assistant: 0, is_online: 1, ...fields }) as MemberRecord;

/** A teacher "t", assistants "a…" and students "s…". */
function enter(...ids: string[]): void {
  for (const id of ids) {
    const fields = { t: { role: 0 }, a: { is_assistant: 1 }, s: {} }[id[0] as 't' | 'a' | 's'];
    useOperateAuthModule().addNewUser(member(id, fields as Partial<MemberRecord>));
  }
}

test('a commit leaves its payload alone, and a known member gets no new fields', () => {
  const users = useUsersModule();
  const record = member('s1');
  users.commit('addUser', record);
  users.commit('setNickname', { userId: 's1', newNickname: 'Li' });
  expect(record.user_name).toBe('s1');
  users.commit('addUser', member('s1', { user_name: 'Wang', reward: 3 }));
  expect(users.users.s1).toEqual(member('s1', { user_name: 'Wang' }));
});

test('ids from other clients reach nothing but members', () => {
  const change = { userId: '__proto__', configList: [{ stateType: 'reward' as const, flag: 1 }] };
  useUsersModule().SYNC_USERS_STATUS(change);
  expect({}).not.toHaveProperty('reward');
});

test.each([
  ['a student', 's1', 1, 1],
  ['the teacher', 't', 0, undefined],
] as const)('an order to all students reaches %s', (_who, ownId, role, expected) => {
  enter('t', 'a1', 's1', 's2');
  const self = usePersonalInfoModule();
  self.initUserInfo({ ...useUsersModule().users[ownId]!, role });
  useUsersModule().SYNC_ALL_USERS_STATUS({ stateType: 'is_forbid_microphone', flag: 1 });
  const forbidden = Object.values(useUsersModule().users).filter((one) => one.is_forbid_microphone);
  expect(forbidden.map(({ user_id }) => user_id)).toEqual(['s1', 's2']);
  expect(self.getUserMicrophoneState).toBe(expected);
});

test('assistants stand before students; where the podium has one place a student takes the place of all', () => {
  enter('t', 'a1', 'a2', 's1', 's2');
  useRootStore().commit('setPlatformNum', 6);
  const { addOnPlatformId, removeOnPlatformId } = useOperateAuthModule();
  for (const id of ['s1', 'a1', 's2', 'a2']) addOnPlatformId(id);
  const podium = useClassGlobalModule();
  expect(podium.onPlatformUserIdList).toEqual(['a1', 'a2', 's1', 's2']);
  removeOnPlatformId('a1');
  expect(podium.assistantPlatformIdsList).toEqual(['a2']);

  useRootStore().commit('setPlatformNum', 1);
  addOnPlatformId('s2');
  expect(podium.onPlatformUserIdList).toEqual(['s2']);
});

test('only students wait for their turn on the podium', () => {
  useClassGlobalModule().commit('setIsOpenCarousel', true);
  enter('t', 'a1', 's1');
  useOperateAuthModule().addNewUser(member('a2', { is_assistant: 1, on_platform: 1 }));
  const podium = useClassGlobalModule();
  expect([podium.nextOnPlatformIdsList, podium.assistantPlatformIdsList]).toEqual([['s1'], ['a2']]);
  const offPodium = useOperateAuthModule().getNewOnlineAndNotOnPlatformList;
  expect(offPodium.map(({ user_id }) => user_id)).toEqual(['a1', 's1']);
});

test.each([0, 1] as const)('a new list of members tells who has left, and how videos stand: %d', (mode) => {
  enter('t', 's1', 's2');
  for (const userId of ['s1', 's2']) {
    useOperateAuthModule().addOnBoardId({ userId, onBoardDetail: { mode: 0 } });
  }
  vi.advanceTimersByTime(10_000);
  useOperateAuthModule().initUserList({
    user_data: { t: member('t', { role: 0 }), s1: member('s1', { is_online: 0 }), s2: member('s2') },
    online_user_ids: ['s2'],
    online_teacher_ids: ['t'],
    platform_user_ids: [],
    board_user_ids: ['s2'],
    on_board_detail: { s2: { on_board_mode: mode } },
  });
  expect(useClassGlobalModule().onlineUserIdList).toEqual(['s2']);
  expect(useClassGlobalModule().boardUserIdObj).toEqual({ list: ['s2'], mode });
});

test('a list that counts the own connection as lost leaves oneself in the room', () => {
  usePersonalInfoModule().initUserInfo({ user_id: 's1', role: 1 });
  useOperateAuthModule().initUserList({
    user_data: { s1: member('s1', { is_online: 0 }), s2: member('s2', { is_online: 0 }) },
    online_user_ids: [],
    online_teacher_ids: [],
    platform_user_ids: ['s1'],
    board_user_ids: [],
    on_board_detail: {},
  });
  expect(useClassGlobalModule().onlineUserIdList).toEqual(['s1']);
  expect(Object.values(useUsersModule().users).map((one) => one.is_online)).toEqual([1, 0]);
});

const list = (members: MemberRecord[]) => {
  const ids = (isIn: (one: MemberRecord) => unknown) => members.filter(isIn).map(({ user_id }) => user_id);
  return {
    user_data: Object.fromEntries(members.map((one) => [one.user_id, one])),
    online_user_ids: ids(({ is_online }) => is_online),
    online_teacher_ids: [],
    platform_user_ids: ids((one) => one.on_platform),
    board_user_ids: ids((one) => one.on_board),
    on_board_detail: {},
  };
};

test('who has left holds no place here, and assistants stand first, as while everybody watched', () => {
  const up = { on_platform: 1, on_board: 1 } as const;
  const gone = member('s1', { ...up, is_online: 0 });
  const members = [gone, member('s2', up), member('a1', { on_platform: 1, is_assistant: 1 })];
  useOperateAuthModule().initUserList(list(members));
  expect(useClassGlobalModule().onPlatformUserIdList).toEqual(['a1', 's2']);
  expect(useClassGlobalModule().boardUserIdObj.list).toEqual(['s2']);
});

test('an order of this moment counts more than a list that the server made without it', () => {
  const operate = useOperateAuthModule();
  useRootStore().commit('setPlatformNum', 6);
  const before = () => list([member('s1', { on_platform: 1 }), member('s2', { is_forbid_microphone: 0 })]);
  operate.initUserList(before());
  operate.removeOnPlatformId('s1');
  operate.addOnPlatformId('s2');
  operate.syncStateNewAction({ userId: 's2', stateType: 'on_platform', flag: 1 });
  operate.syncStateNewAction({ type: 'all', stateType: 'is_forbid_microphone', flag: 1 });
  const seen = () => [
    useClassGlobalModule().onPlatformUserIdList,
    useUsersModule().users.s2!.is_forbid_microphone,
  ];

  operate.initUserList(before());
  expect(seen()).toEqual([['s2'], 1]);
  vi.advanceTimersByTime(10_000);
  operate.initUserList(before());
  expect(seen()).toEqual([['s1'], 0]);
});

test('an order that comes with the member’s arrival counts more than a list from before', () => {
  const operate = useOperateAuthModule();
  const before = () => member('s1', { on_platform: 1 });
  operate.addNewUser(before());
  operate.removeOnPlatformId('s1');
  operate.initUserList(list([before()]));
  expect(useClassGlobalModule().onPlatformUserIdList).toEqual([]);
});

test('a list that was asked for before an arrival does not undo what was said before it', () => {
  const operate = useOperateAuthModule();
  operate.addNewUser(member('s1', { reward: 0 }));
  const askedAt = steadyNow();
  vi.advanceTimersByTime(1000);
  operate.addReward('s1');
  vi.advanceTimersByTime(1000);
  operate.addNewUser(member('s1', { reward: 1 }));
  operate.initUserList(list([member('s1', { reward: 0 })]), askedAt);
  expect(useUsersModule().users.s1!.reward).toBe(1);
});

test.each([
  ['the first list switches it on', undefined, {}, 0, []],
  ['a later one doesn’t', { on_platform: 1 }, {}, 1, ['is_forbid_microphone']],
  ['a call onto the podium does', { on_platform: 0 }, {}, 0, []],
  ['nobody sends off the podium', { on_platform: 1 }, { on_platform: 0 }, 0, []],
] as const)('an own microphone that is off: %s', (_what, before, listed, isOff, keptOff) => {
  usePersonalInfoModule().initUserInfo({ user_id: 's1', role: 1 });
  const { initUserList } = useOperateAuthModule();
  if (before) initUserList(list([member('s1', { ...before, is_forbid_microphone: 1 })]));
  initUserList(list([member('s1', { on_platform: 1, is_forbid_microphone: 0, ...listed })]));
  expect(useUsersModule().users.s1!.is_forbid_microphone).toBe(isOff);
  expect(usePersonalInfoModule().keptOff).toEqual(keptOff);
});

test('an administrator takes a student off the podium, not the orders that the server will know in a moment', () => {
  const operate = useOperateAuthModule();
  const stored = () => list([member('s1', { on_platform: 0 }), member('s2', { is_forbid_board: 0 })]);
  operate.initUserList(stored());
  operate.addOnPlatformId('s1');
  operate.syncStateNewAction({ userId: 's2', stateType: 'is_forbid_board', flag: 1 });
  vi.advanceTimersByTime(100);
  operate.initFinalUserList(stored(), Date.now() + 1);
  expect(useClassGlobalModule().onPlatformUserIdList).toEqual([]);
  expect(useUsersModule().users).toMatchObject({ s1: { on_platform: 0 }, s2: { is_forbid_board: 1 } });
});

test('videos stand freely on the board until one joins the grid', () => {
  enter('s1', 's2', 's3');
  const { addOnBoardId, removeOnBoardId } = useOperateAuthModule();
  const board = useClassGlobalModule();
  addOnBoardId({ userId: 's1', onBoardDetail: { mode: 1, dragData: { left: '10%' } } });
  expect(board.boardUserIdObj).toEqual({ list: ['s1'], mode: 1 });
  expect(board.onBoardDetail.s1).toEqual({ mode: 1, dragData: '{"left":"10%"}' });

  addOnBoardId({ userId: 's2', onBoardDetail: { mode: 0 } });
  addOnBoardId({ userId: 's3', onBoardDetail: { mode: 1, dragData: { left: '20%' } } });
  expect(board.boardUserIdObj).toEqual({ list: ['s1', 's2', 's3'], mode: 0 });
  expect(Object.values(useUsersModule().users).map((one) => one.on_board_mode)).toEqual([0, 0, 0]);

  for (const id of ['s1', 's2', 's3']) removeOnBoardId(id);
  expect(board.boardUserIdObj).toEqual({ list: [], mode: 1 });
});

const message = (number: number) =>
  ({ id: `1-2-${number}`, realId: `${number}`, userId: 's1', type: 1, content: '' }) as DiscussMessage;

test('a long chat keeps its last 400 lines, trimmed in a pause or after 9.5 seconds', () => {
  runStoreEffects();
  const chat = useStudentModule();
  let number = 0;
  const talk = (count: number) => {
    for (const end = number + count; number < end; number += 1) chat.commit('pushNewDisMsg', message(number));
  };
  talk(401);
  vi.advanceTimersByTime(1499);
  expect(chat.allMsgList).toHaveLength(401);
  vi.advanceTimersByTime(1);
  expect(chat.allMsgList).toHaveLength(400);

  for (let second = 0; second < 10; second += 1) {
    talk(1);
    vi.advanceTimersByTime(1000);
  }
  expect(chat.allMsgList).toHaveLength(400);
});

test('history stands before the talk, oldest first, with its quotes, and nothing twice', () => {
  const chat = useStudentModule();
  chat.commit('pushNewDisMsg', message(3));
  chat.commit('getHistoryDisMsg', [
    message(3),
    message(2),
    { ...message(1), src_msg_id: 'a', src_user_id: 'b', srcUserId: 'c' },
  ]);
  expect(chat.allMsgList).toEqual([{ ...message(1), srcId: 'a', srcUserId: 'c' }, message(2), message(3)]);
  chat.commit('pushNewDisMsg', message(2));
  expect(chat.allMsgList).toHaveLength(3);
});

test('lines stand as in the history, what it lacks keeps its place, and a message sent again is the newest', () => {
  const chat = useStudentModule();
  const texts = () => chat.allMsgList.map((line) => ('realId' in line ? line.realId : 'tip'));
  for (const number of [3, 9, 1]) chat.commit('pushNewDisMsg', message(number));
  chat.commit('pushAllMsgList', { type: LocalChatKinds.SENSITIVE_WORD_TIP, content: '' });
  chat.commit('pushNewDisMsg', message(2));
  chat.commit('orderMessages', ['0', '1', '2', '3']);
  expect(texts()).toEqual(['1', '9', '2', 'tip', '3']);
  chat.commit('moveToEnd', '9');
  expect(texts()).toEqual(['1', '2', 'tip', '3', '9']);
});

test('nobody takes back the message of another member', () => {
  const chat = useStudentModule();
  chat.commit('pushNewDisMsg', message(1));
  chat.commit('revokeMsg', { realId: '1', userId: 's2' });
  expect(chat.allMsgList[0]).not.toHaveProperty('isRevoked');
  chat.commit('revokeMsg', { realId: '1', userId: 's1' });
  expect(chat.allMsgList[0]).toHaveProperty('isRevoked', true);
});

test('one answer counts for each student who is online', () => {
  enter('a1', 's1', 's2');
  useOperateAuthModule().offlineUser({ userId: 's2', stateType: 'is_online', flag: 0 });
  const machine = useAnswerMachineModule();
  const question = { id: 'q1', answerItems: ['A', 'B'], answerRightItems: ['A'], questionType: 0 };
  const times = { time: 30, startTime: 0, onLineUserIds: [] };
  machine.createAnswerMachine({ ...question, ...times, responseUserList: [] });
  const answer = (id: string, userId: string) =>
    machine.addResponseAnswerUser({
      ...{ id, userId, answer: ['A'], questionType: 0 },
      ...{ answerIsRight: true, speedTime: 900 },
    });
  for (const userId of ['a1', 's1', 's1', 's2']) answer('q1', userId);
  answer('q0', 's1');
  expect(machine.getCurrentAnswerResUser?.map(({ userId }) => userId)).toEqual(['s1']);
});

test('the five last lessons remember that the members were listed', () => {
  const storage = new Map<string, string>();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => storage.get(key) ?? null,
    setItem: (key: string, value: string) => storage.set(key, value),
  });
  runStoreEffects();
  const enterLesson = (id: string) => (shell.settings.bigClass = JSON.stringify({ id }));
  for (const id of ['l1', 'l2', 'l3', 'l4', 'l5', 'l6']) {
    enterLesson(id);
    useToolsModule().commit('toggleStudentListShow');
  }
  expect(useToolsModule().getStudentListShow).toBe(true);

  setActivePinia(createPinia());
  expect(useToolsModule().openedStudentList).toEqual(['l2', 'l3', 'l4', 'l5', 'l6']);
});

test('whoever comes and goes stands once among the lines after the last message', () => {
  const chat = useStudentModule();
  let id = 0;
  const tell = (text: string, ...userIds: string[]) =>
    chat.commit('pushAllMsgList', { type: LocalChatKinds.MSG_ENTER_TIPS, text, id: ++id, userIds });
  tell('a came', 'a');
  chat.commit('pushAllMsgList', { type: LocalChatKinds.SENSITIVE_WORD_TIP, content: 'words' });
  tell('a left', 'a');
  tell('b left', 'b');
  tell('a, c came', 'a', 'c');
  tell('c left', 'c');
  const lines = chat.allMsgList.map((line) => ('text' in line ? line.text : ''));
  expect(lines).toEqual(['a came', '', 'b left', 'a, c came', 'c left']);
});
