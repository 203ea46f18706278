// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ref } from 'vue';
import { ImCustomMsgKinds as Kinds } from '@classroom/constants';
import {
  useClassGlobalModule,
  useOperateAuthModule,
  usePersonalInfoModule,
  useRootStore,
  useScreenShareModule,
} from '@classroom/store';
import type { RoleCode } from '@common/records';
import type { LessonState } from '@foundation/constants';
import type { CountdownMessage } from '@foundation/ui/countdown';
import { Countdown } from '@foundation/ui/countdown/countdown';
import { toast } from '@foundation/ui/toast/toast';
import { member, openClass, OWN_ID } from '../../testing/open-class';
import { useClassClock } from './use-class-clock';
import { useClassDelay } from './use-class-delay';
import { useClassState } from './use-class-state';
import { useEndNotice } from './use-end-notice';

// Keeps the real exports but runs Countdown right here, with messages handed straight to
// receive(), so the tests can drive it with fake timers.
vi.mock('@foundation/ui/countdown', async () => ({
  ...(await vi.importActual<object>('@foundation/ui/countdown/countdown')),
  createCountdown(onTick: (seconds: number) => void) {
    const countdown = new Countdown(onTick, () => {});
    return { send: (message: CountdownMessage) => countdown.receive(message) };
  },
}));
/**
 * Hoisted because vi.mock factories run before the module's ordinary constants exist. It answers
 * yes unless a test says otherwise.
 */
const isConfirmed = vi.hoisted(() => vi.fn(async (_question: { title?: string }) => true));
vi.mock('@foundation/ui/overlays/confirm', () => ({
  isConfirmed,
  dismissConfirm: vi.fn(),
}));

/** Computer's time at which the server says that the class began. */
let startedAt = 0;
/** The bar's requests to the class controller and its messages to the other teachers, oldest first. */
let steps: string[];
let leave = () => {};

/** `times`: seconds until the planned begin and end. */
function enterClass(role: RoleCode, lessonState: LessonState, times: { begin?: number; end?: number } = {}) {
  // Builds a controller call that notes its name. The push happens before any await, so tests may
  // look at `steps` right after the call.
  const did = (step: string) => async () => void steps.push(step);
  const room = openClass({
    role,
    lessonState,
    services: {
      lesson: { getLessonData: () => ({ stopTime: '2026-12-31 11:00:00' }) as never },
      courseManage: {
        // Seconds since startedAt by the fake clock: with startedAt 300,000 ms back it gives 300,
        // and it grows as timers advance.
        getRangeTime: () => Math.floor((Date.now() - startedAt) / 1000),
        // The planned length of one hour; the tests' five-minute marks at 3300 seconds follow from
        // it.
        getOverTime: () => 3600,
        // More than 1800 seconds ahead is state 0, too early; from exactly 1800 down it is state
        // 3, before class.
        updateBeforeClassLessonState: (seconds: number) =>
          useRootStore().commit('setLessonState', seconds > 1800 ? 0 : 3),
        change: ref(''),
        classBegin: did('begin'),
        classOver: did('over'),
        closeBigClass: did('leave'),
        delayClass: async (seconds: number) => void steps.push(`prolong by ${seconds}`),
      },
    },
  });
  const root = useRootStore();
  // An omitted or zero time leaves the store as it is, while -1 for the end is still committed.
  if (times.begin) root.commit('setBeforeTime', times.begin);
  if (times.end) root.commit('setEndTime', times.end);
  const view = room.enter(() => {
    // The clock comes first: the delay and the end notice take its refs.
    const clock = useClassClock();
    const state = useClassState(() => {});
    useClassDelay(clock.isOverTime);
    useEndNotice(clock.rangeTime);
    return { clock, state };
  });
  // Kept for afterEach, and for the test that leaves and enters again midway.
  leave = view.leave;
  return { ...view, ...room, root };
}

beforeEach(() => {
  vi.useFakeTimers();
  steps = [];
  // The mock is shared by the whole module, so earlier calls would spoil the check that nobody was
  // asked.
  isConfirmed.mockClear();
  // Toasts are noted by their tone in the same list as the controller's calls, so one comparison
  // covers both.
  for (const tone of ['error', 'warning'] as const) {
    vi.spyOn(toast, tone).mockImplementation(() => {
      steps.push(tone);
      return { close: () => steps.push('close') } as never;
    });
  }
});
afterEach(() => {
  // Left while the fake timers are still in place, so that clean-up stops the timers it started.
  leave();
  vi.useRealTimers();
});

// Role 0 is a teacher, 1 a student and 2 an assistant; state 0 is too early, 3 before class and 1
// in class.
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
  // By default the end is an hour ahead, the teacher is away and the assistant may not begin
  // alone.
  const { endTime = 3600, isTeacherOnline = 0, mayBegin = 0 } = given as Record<string, 0 | 1>;
  const { messages, state: button } = enterClass(role, state, { end: endTime });
  usePersonalInfoModule().commit('setUserInfo', { is_open_assistant_start: mayBegin });
  const teacher = member('lt_1', { role: 0 });
  useClassGlobalModule().commit('setTeacher', teacher);
  for (const one of [teacher, member(OWN_ID)]) useOperateAuthModule().addNewUser(one);
  // Despite the name of the call, flag 1 marks the teacher as online; it follows addNewUser
  // because he must be in the list first.
  useOperateAuthModule().offlineUser({ userId: 'lt_1', stateType: 'is_online', flag: isTeacherOnline });
  await button.handleClassState();
  // Steps come first and sent messages after them. An assistant beside the teacher yields just
  // "tell classBegin", because his own client leaves the beginning to the teacher's.
  expect([...steps, ...messages.sent.map(({ data }) => `tell ${data.action}`)]).toEqual(outcome);
});

// The empty errorInfo still counts as a reason, while a missing one ends the reaction early, even
// for one's own request.
test.each<[string, RoleCode, object, string[]]>([
  ['begin', 0, { action: 'classBegin' }, ['begin']],
  ['begin, heard by another assistant', 2, { action: 'classBegin' }, []],
  ['end', 0, { action: 'classOver' }, ['over']],
  [
    'own begin failed',
    2,
    { action: 'classBeginFail', operationObject: { user_id: OWN_ID }, errorInfo: {} },
    ['error'],
  ],
  ["another's begin failed", 2, { action: 'classBeginFail', operationObject: null, errorInfo: {} }, []],
  ['failure without a reason', 2, { action: 'classBeginFail', operationObject: { user_id: OWN_ID } }, []],
])('an assistant tells: %s', (_what, role, data, outcome) => {
  enterClass(role, 3).messages.receive(Kinds.NOTIFICATION_TEACHER_MSG, data, 'la_1');
  expect(steps).toEqual(outcome);
});

test('the clock counts to the start, to the planned end, and in a class that began without it', () => {
  const { clock, root } = enterClass(0, 0, { begin: 1802, end: 3600 });
  const pass = (seconds: number) => vi.advanceTimersByTime(seconds * 1000);
  // 1801 seconds are left, one above the limit of 1800, hence one second on the display.
  pass(1);
  expect([clock.beforeClassTimeText.value, root.beforeClass]).toEqual(['00:00:01', true]);
  // Exactly 1800 are left, which switches to state 3 and opens the interactive stage.
  pass(1);
  expect([root.interactiveStage, clock.showLateStatus.value]).toEqual([true, false]);
  // The start is reached without a begin: the lateness shows and the planned end is still an hour
  // off.
  pass(1800);
  expect([clock.showLateStatus.value, root.getEndTime]).toEqual([true, 3600]);
  // That hour is over as well, and the end becomes -1.
  pass(3600);
  expect([clock.showLateStatus.value, root.getEndTime]).toEqual([false, -1]);
  // Set before the lesson state, so the clock finds the elapsed 300 seconds when the class begins.
  startedAt = Date.now() - 300_000;
  root.commit('setLessonState', 1);
  expect([clock.timeText.value, clock.isOverTime.value]).toEqual(['00:05:00', false]);
  // 300 + 3301 = 3601 seconds, one past the planned hour.
  pass(3301);
  expect([clock.timeText.value, clock.isOverTime.value]).toEqual(['01:00:01', true]);
});

test('after a begin that was taken back the clock waits for the start as before', () => {
  const { clock, root } = enterClass(1, 3, { begin: 600 });
  startedAt = Date.now();
  root.commit('setLessonState', 1);
  expect(clock.timeText.value).toBe('00:00:00');
  vi.advanceTimersByTime(10_000);
  root.commit('setLessonState', 3);
  // 600 - 10 = 590: the ten seconds spent in class count towards the start as well.
  expect([clock.rangeTime.value, clock.hoverTipsShow.value]).toEqual([590, true]);
});

test('a computer that slept past the start still knows the planned end', () => {
  const { clock, root } = enterClass(0, 3, { begin: 600, end: 3600 });
  // Moves the clock by 3000 seconds without firing a timer, as a sleeping computer would; the next
  // tick has to catch up.
  vi.setSystemTime(Date.now() + 3_000_000);
  vi.advanceTimersByTime(1000);
  expect([clock.showLateStatus.value, root.getEndTime]).toEqual([true, 3600]);
  // The end lies at 600 + 3600 = 4200 seconds after entering. This brings the total to 3000 + 1 +
  // 1200 = 4201, just past it.
  vi.advanceTimersByTime(1_200_000);
  expect([clock.showLateStatus.value, root.getEndTime]).toEqual([false, -1]);
});

test('nobody is asked to prolong a class once a colleague has answered, or it is over', () => {
  const { messages, root, shell } = enterClass(0, 1);
  // An entry for the share's status bar, under an arbitrary id, lets the tip go to that window.
  shell.settings.currentWindowIds = { bigClassScreenShareStatusBar: 7 };
  const data = { action: 'notDelayClass', stopTime: '11:00' };
  messages.receive(Kinds.NOTIFICATION_TEACHER_MSG, data, 'la_1');
  expect(shell.sent.at(-1)).toMatchObject({ channel: 'class-delay-tip' });

  root.commit('setLessonState', 2);
  // The answer from the bar comes after the class is over, so it must not lead to a question.
  shell.receive('class-delay-callback', [1]);
  expect(isConfirmed).not.toHaveBeenCalled();
});

// At 3300 of 3600 seconds five minutes remain, and refusing sends an extension of 0. At 3602 the
// end has passed, and the same refusal must do nothing.
test.each([
  { end: 'is to come', passed: 3300, title: '课程还剩5分钟，是否需要延时？', does: ['prolong by 0'] },
  { end: 'has passed', passed: 3602, title: '课程已超时，是否需要延时？', does: [] },
])('"ignore" ends a class on time, but never at once: its end $end', async ({ passed, title, does }) => {
  const { clock, shell, root } = enterClass(0, 0);
  shell.settings.currentWindowIds = { bigClassScreenShareStatusBar: 7 };
  startedAt = Date.now() - 3_300_000;
  root.commit('setLessonState', 1);
  let answer = (_isWanted: boolean) => {};
  // Leaves the question open until answer() is called, so that time can pass beneath it.
  isConfirmed.mockImplementationOnce(() => new Promise((done) => (answer = done)));
  shell.receive('class-delay-callback', [2]);
  vi.advanceTimersByTime((passed - 3300) * 1000);
  // The title is read after the time has passed, so it has to fit the present moment and not the
  // one at which the question opened.
  expect([clock.rangeTime.value, isConfirmed.mock.lastCall![0].title]).toEqual([passed, title]);
  answer(false);
  // Advancing by zero lets the pending promises run without moving the clock.
  await vi.advanceTimersByTimeAsync(0);
  expect(steps).toEqual(does);

  // The same in the bar of a share.
  steps = [];
  shell.receive('class-delay-callback', [false]);
  await vi.advanceTimersByTimeAsync(0);
  expect(steps).toEqual(does);
});

// `asks` opens a question, `tells` adds the server's own notice, and `begun` is how many seconds
// ago the class began.
test.each<[string, RoleCode, { asks?: true; tells?: true; begun?: number }, string[]]>([
  ['the teacher, once', 0, {}, ['warning']],
  ['the teacher, by the server as well', 0, { tells: true }, ['warning']],
  ['nobody who is asked', 0, { asks: true }, []],
  ['nobody after the end', 0, { begun: 3601 }, []],
  ['no student', 1, { tells: true }, []],
])(
  'an end without a question is announced to %s',
  async (_whom, role, { asks, tells, begun = 3299 }, told) => {
    // A promise that never settles keeps the question open throughout the test.
    if (asks) isConfirmed.mockReturnValueOnce(new Promise(() => {}));
    startedAt = Date.now() - begun * 1000;
    const { services } = enterClass(role, 1);
    // From the default 3299 this second leads to 3300, five minutes before the end.
    await vi.advanceTimersByTimeAsync(1000);
    if (asks) services.quorvoTim.emit('class-delay-tips', 1);
    if (tells) services.quorvoTim.emit('class-ends-soon');
    // A further minute shows that the announcement is not repeated.
    await vi.advanceTimersByTimeAsync(60_000);
    expect(steps).toEqual(told);

    // Whoever comes later hears it from the server alone.
    leave();
    // The class is now past the five-minute mark, so entering again must not announce anything by
    // itself.
    const { quorvoTim } = enterClass(role, 1).services;
    await vi.advanceTimersByTimeAsync(60_000);
    expect(steps).toEqual(told);
    if (tells) quorvoTim.emit('class-ends-soon');
    // With the server's notice a teacher hears it a second time; for a student both lists are
    // empty and stay so.
    expect(steps).toEqual(tells ? [...told, ...told] : told);
  },
);

test('the question in the bar of a share follows the time, until it is answered', async () => {
  const { services, shell, root } = enterClass(0, 0);
  shell.settings.currentWindowIds = { bigClassScreenShareStatusBar: 7 };
  startedAt = Date.now() - 3_300_000;
  root.commit('setLessonState', 1);
  const { commit } = useScreenShareModule();
  // With the user's own share running, the question is expected in the bar of the share.
  commit('updateCurrentSharingUserId', OWN_ID);
  commit('updateCurrentIsSharing', true);
  const titles = () =>
    shell.sent.splice(0).flatMap(({ channel, values }) => {
      const [tip] = values as [{ data: { title?: string } }];
      return channel === 'class-delay-tip' ? [tip.data.title ?? 'closed'] : [];
    });
  services.quorvoTim.emit('class-delay-tips', 1);
  expect(titles()).toEqual(['课程还剩5分钟，还可延迟1次']);
  // 3300 + 302 = 3602 seconds: the open question changes its title once, not with every tick.
  await vi.advanceTimersByTimeAsync(302_000);
  expect(titles()).toEqual(['课程已超时，是否需要延时？']);
  shell.receive('class-delay-callback', [false]);
  // Puts the class back to its first second, where no question is due; the one tip still expected
  // is the closing.
  startedAt = Date.now();
  await vi.advanceTimersByTimeAsync(1000);
  expect(titles()).toEqual(['closed']);
});
