// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ref } from 'vue';
import { bigClassIpc } from '@classroom/bridge';
import { ImCustomMsgKinds as Kinds } from '@classroom/constants';
import {
  useClassGlobalModule,
  useOperateAuthModule,
  usePersonalInfoModule,
  useRootStore,
} from '@classroom/store';
import type { MemberRecord, RoleCode } from '@common/records';
import type { LessonState } from '@foundation/constants';
import { createPage } from '@foundation/services';
import type { FakeShell } from '@foundation/testing/fake-shell';
import { enterView, setPageStage } from '@foundation/testing/page-stage';
import type { CountdownMessage } from '@foundation/ui/countdown';
import { Countdown } from '@foundation/ui/countdown/countdown';
import { toast } from '@foundation/ui/toast/toast';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { useClassClock } from './use-class-clock';
import { useClassDelay } from './use-class-delay';
import { useClassState } from './use-class-state';

vi.mock('@foundation/ui/countdown', async () => ({
  ...(await vi.importActual<object>('@foundation/ui/countdown/countdown')),
  createCountdown(onTick: (seconds: number) => void) {
    const countdown = new Countdown(onTick, () => {});
    return { send: (message: CountdownMessage) => countdown.receive(message) };
  },
}));
const isConfirmed = vi.hoisted(() => vi.fn(async () => true));
vi.mock('@foundation/ui/overlays/confirm', () => ({
  isConfirmed,
  dismissConfirm: vi.fn(),
}));

const member = (user_id: string, fields: Partial<MemberRecord>) =>
  ({ user_id, user_name: user_id, role: 1, is_assistant: 0, is_online: 1, ...fields }) as MemberRecord;

/** Computer's time at which the server says that the class began. */
let startedAt = 0;
/** What the bar asked the class controller for, and told the other teachers, oldest first. */
let steps: string[];
let leave = () => {};
let shell: FakeShell;

function enter(role: RoleCode, state: LessonState) {
  const root = useRootStore();
  root.commit('setLessonState', state);
  const did = (step: string) => async () => void steps.push(step);
  const courseManage = Object.assign(new TinyEventEmitter<Record<string, any[]>>(), {
    getRangeTime: () => Math.floor((Date.now() - startedAt) / 1000),
    getOverTime: () => 3600,
    updateBeforeClassLessonState: (seconds: number) => root.commit('setLessonState', seconds > 1800 ? 0 : 3),
    change: ref(''),
    classBegin: did('begin'),
    classOver: did('over'),
    closeBigClass: did('leave'),
  });
  const quorvoMsg = Object.assign(new TinyEventEmitter<Record<string, any[]>>(), {
    sentCustomMsg: ({ data }: { data: { action: string } }) => steps.push(`tell ${data.action}`),
  });
  const user = {
    isTeacherRole: () => role === 0,
    isAssistantRole: () => role === 2,
    isStaff: () => role !== 1,
    isStudentRole: () => role === 1,
  };
  usePersonalInfoModule().initUserInfo({ user_id: 'me', user_name: 'Me', role });
  const quorvoTim = new TinyEventEmitter<Record<string, any[]>>();
  const services = { courseManage, quorvoMsg, quorvoTim, user };
  const page = createPage({ ipc: bigClassIpc, services: services as never });
  const view = enterView(() => {
    const clock = useClassClock();
    const state = useClassState(() => {});
    useClassDelay();
    return { clock, state };
  }, page);
  leave = view.leave;
  return { ...view, quorvoMsg, quorvoTim, root };
}

beforeEach(() => {
  vi.useFakeTimers();
  ({ shell } = setPageStage());
  setActivePinia(createPinia());
  steps = [];
  isConfirmed.mockClear();
  for (const tone of ['error', 'warning'] as const) {
    vi.spyOn(toast, tone).mockImplementation(() => steps.push(tone) as never);
  }
});
afterEach(() => {
  leave();
  vi.useRealTimers();
});

test.each<[string, RoleCode, LessonState, object, string[]]>([
  ['a teacher too early', 0, 0, {}, ['error']],
  ['a teacher before class', 0, 3, {}, ['begin']],
  ['a teacher whose time has passed', 0, 3, { endTime: -1 }, []],
  ['an assistant beside the teacher', 2, 3, { isTeacherOnline: 1 }, ['tell classBegin']],
  ['an assistant alone', 2, 3, {}, ['warning']],
  ['an assistant alone who may begin', 2, 3, { mayBegin: 1 }, ['begin']],
  ['a student before class', 1, 3, {}, ['leave']],
  ['a student in class', 1, 1, {}, ['leave']],
])('%s presses the button', async (_who, role, state, given, outcome) => {
  const { endTime = 3600, isTeacherOnline = 0, mayBegin = 0 } = given as Record<string, 0 | 1>;
  useRootStore().commit('setEndTime', endTime);
  usePersonalInfoModule().commit('setUserInfo', { is_open_assistant_start: mayBegin });
  const teacher = member('lt_1', { role: 0 });
  useClassGlobalModule().commit('setTeacher', teacher);
  for (const one of [teacher, member('me', {})]) useOperateAuthModule().addNewUser(one);
  useOperateAuthModule().offlineUser({ userId: 'lt_1', stateType: 'is_online', flag: isTeacherOnline });
  await enter(role, state).state.handleClassState();
  expect(steps).toEqual(outcome);
});

test.each<[string, RoleCode, object, string[]]>([
  ['begin', 0, { action: 'classBegin' }, ['begin']],
  ['begin, heard by another assistant', 2, { action: 'classBegin' }, []],
  ['end', 0, { action: 'classOver' }, ['over']],
  [
    'own begin failed',
    2,
    { action: 'classBeginFail', operationObject: { user_id: 'me' }, errorInfo: {} },
    ['error'],
  ],
  ["another's begin failed", 2, { action: 'classBeginFail', operationObject: null, errorInfo: {} }, []],
  ['failure without a reason', 2, { action: 'classBeginFail', operationObject: { user_id: 'me' } }, []],
])('an assistant tells: %s', (_what, role, data, outcome) => {
  const { quorvoMsg } = enter(role, 3);
  quorvoMsg.emit(`getCustomMsg-${Kinds.NOTIFICATION_TEACHER_MSG}`, { data, userId: 'la_1' });
  expect(steps).toEqual(outcome);
});

test('the clock counts to the start, to the planned end, and in a class that began without it', () => {
  useRootStore().commit('setBeforeTime', 1802);
  useRootStore().commit('setEndTime', 3600);
  const { clock, root } = enter(0, 0);
  const pass = (seconds: number) => vi.advanceTimersByTime(seconds * 1000);
  pass(1);
  expect([clock.beforeClassTimeText.value, root.beforeClass]).toEqual(['00:00:01', true]);
  pass(1);
  expect([root.interactiveStage, clock.showLateStatus.value]).toEqual([true, false]);
  pass(1800);
  expect([clock.showLateStatus.value, root.getEndTime]).toEqual([true, 3600]);
  pass(3600);
  expect([clock.showLateStatus.value, root.getEndTime]).toEqual([false, -1]);
  startedAt = Date.now() - 300_000;
  root.commit('setLessonState', 1);
  expect([clock.timeText.value, clock.isOverTime.value]).toEqual(['00:05:00', false]);
  pass(3301);
  expect([clock.timeText.value, clock.isOverTime.value]).toEqual(['01:00:01', true]);
});

test('after a begin that was taken back the clock waits for the start as before', () => {
  useRootStore().commit('setBeforeTime', 600);
  const { clock, root } = enter(1, 3);
  startedAt = Date.now();
  root.commit('setLessonState', 1);
  expect(clock.timeText.value).toBe('00:00:00');
  vi.advanceTimersByTime(10_000);
  root.commit('setLessonState', 3);
  expect([clock.rangeTime.value, clock.hoverTipsShow.value]).toEqual([590, true]);
});

test('a computer that slept past the start still knows the planned end', () => {
  useRootStore().commit('setBeforeTime', 600);
  useRootStore().commit('setEndTime', 3600);
  const { clock, root } = enter(0, 3);
  vi.setSystemTime(Date.now() + 3_000_000);
  vi.advanceTimersByTime(1000);
  expect([clock.showLateStatus.value, root.getEndTime]).toEqual([true, 3600]);
  vi.advanceTimersByTime(1_200_000);
  expect([clock.showLateStatus.value, root.getEndTime]).toEqual([false, -1]);
});

test('nobody is asked to prolong a class once a colleague has answered, or it is over', () => {
  const { quorvoMsg, root } = enter(0, 1);
  shell.settings.currentWindowIds = { bigClassScreenShareStatusBar: 7 };
  const data = { action: 'notDelayClass', stopTime: '11:00' };
  quorvoMsg.emit(`getCustomMsg-${Kinds.NOTIFICATION_TEACHER_MSG}`, { data, userId: 'la_1' });
  expect(shell.sent.at(-1)).toMatchObject({ channel: 'class-delay-tip' });

  root.commit('setLessonState', 2);
  shell.receive('class-delay-callback', [1]);
  expect(isConfirmed).not.toHaveBeenCalled();
});
