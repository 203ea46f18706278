/*
 * Checks that all members of a class end up with the same state after connections, requests or
 * answers fail at an awkward moment. Each test brings the room to a starting point with
 * carryOut(), sets a fault through room.faultOf or breaks a member's network, lets the room's time
 * pass, and then compares the members with room.differences() or looks at one page. The helpers
 * read the shared variable room, which is opened anew for each test, so no fault outlives its
 * test.
 */
import { afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { ImCustomMsgKinds as Kinds } from '@common/class-message-kinds';
import type { Fault } from '@foundation/testing/faulty-network';
import type { ToolName } from './tools';
import { loadMember, WholeClass, type Member } from './whole-class';

/** Longer than a request is repeated. */
const BREAK_MS = 150_000;
/** After it nobody asks the server by himself when the teacher drops out. */
const QUIET_MS = 45_000;
/** The messages' connection comes back within this time. */
const SOON_MS = 20_000;
/** A colleague's press comes so long after the teacher's, and the teacher's connection after that. */
const LATER_MS = 6000;
/** No message waits so long for a connection. */
const LONG_UNHEARD_MS = 30_000;
/** Every connection for messages; requests go on. */
const MESSAGES = '/';

/**
 * Loaded once and shared by all tests, while the room below belongs to a single one.
 */
let load: Awaited<ReturnType<typeof loadMember>>;
let room: WholeClass;
beforeAll(async () => void (load = await loadMember()));
beforeEach(async () => {
  room = await WholeClass.open(load, () => 0);
  const { teacher, assistant, student } = room.members;
  for (const member of [teacher, assistant, student]) member.enter();
  // Gives the three members time to get into the room, because the orders below need their pages.
  await room.time.pass(5000);
});
afterEach(() => room.close());

type Press = (member: Member) => void;

/**
 * The member must have entered, since page is taken for granted here and in press().
 */
const manage = ({ page }: Member) => page!.services.courseManage;
const beginClass: Press = (member) => void manage(member).classBegin();
const endClass: Press = (member) => void manage(member).classOver();
const prolong: Press = (member) => member.prolong();
const callStudent: Press = (member) => member.order(Kinds.UPTO_PLATFORM_MSG, 'student', 1);
/**
 * The same press opens a tool that is closed and closes one that is open, so the tests use it for
 * both.
 */
const press =
  (tool: ToolName): Press =>
  ({ page }) =>
    void page!.tools()!.press(tool);
/**
 * Also a toggle: it pauses a running timer and lets a paused one go on.
 */
const pauseOrGoOn: Press = (member) => member.reply('timer');

/** The fault of this member's next request of this path, which also breaks something. */
function failNext(
  { name }: Member,
  path: string,
  kind: 'lost request' | 'lost answer',
  then: () => void,
): void {
  room.faultOf = (sender, asked): Fault | undefined => {
    if (sender !== name || !asked.endsWith(path)) return undefined;
    // The fault is used up before it is returned, so a repetition of the same request gets
    // through.
    room.faultOf = () => undefined;
    // Deferred, so that the fault is handed back for this request before the connection breaks.
    setTimeout(then);
    return { kind, ms: 0 };
  };
}

/** Each in its turn, with time between them. */
async function carryOut(...presses: Press[]): Promise<void> {
  for (const act of presses) {
    act(room.members.teacher);
    // The pause follows the last press too, so two presses take 90 s and the order under test
    // starts in a settled room.
    await room.time.pass(QUIET_MS);
  }
}

/** The line breaks with the order's request. Resolves soon after the break. */
async function breakDuring(order: Press, path: string, kind: 'lost request' | 'lost answer'): Promise<void> {
  const { teacher } = room.members;
  failNext(teacher, path, kind, () => teacher.network!.cut());
  order(teacher);
  await room.time.pass(BREAK_MS);
  // Proves that the awaited request was really sent. With a wrong path the line would never be
  // cut, and the test would pass without testing anything.
  expect(teacher.network!.isDown).toBe(true);
  teacher.network!.mend();
  await room.time.pass(SOON_MS);
}

// Each row gives the presses that come first, the order under test and the end of the path whose
// answer is lost. To close a tool, for instance, it is first opened by the very same press.
test.each<[what: string, before: Press[], order: Press, path: string]>([
  ['the class begins', [], beginClass, 'lesson.state'],
  ['the class ends', [beginClass], endClass, 'lesson.state'],
  ['the class becomes longer', [beginClass], prolong, 'set_delay'],
  ['a tool opens', [beginClass], press('random select'), 'tools.add'],
  ['a tool closes', [beginClass, press('random select')], press('random select'), 'tools.update_state'],
])(
  'what the server did as the line broke holds for everybody soon after the break: %s',
  async (_what, before, order, path) => {
    await carryOut(...before);
    await breakDuring(order, path, 'lost answer');
    expect(await room.differences()).toEqual([]);
  },
);

test('who was called onto the podium as the line broke stands there soon after the break', async () => {
  await carryOut(beginClass);
  // Here the request itself is lost, not its answer, so the call must still take effect after the
  // break.
  await breakDuring(callStudent, 'student_platform.state', 'lost request');
  const { student } = room.members;
  expect(student.sees(student)).toBe(true);
});

test('a tool that opens or closes while nobody hears the teacher does so for everybody afterwards', async () => {
  const { teacher } = room.members;
  await carryOut(beginClass);
  // The first round opens the tool and the second closes it with the same press, so the second
  // relies on the state that the first has left.
  for (const isOpen of [true, false]) {
    teacher.network!.lose(MESSAGES);
    await room.time.pass(LATER_MS);
    press('random select')(teacher);
    await room.time.pass(LONG_UNHEARD_MS);
    teacher.network!.mend();
    await room.time.pass(SOON_MS);
    expect(await room.differences()).toEqual([]);
    expect(teacher.page!.tools()!.running.value['random select']).toBe(isOpen);
  }
});

test('who switches his microphone off without a line is heard by nobody once it is back', async () => {
  const { student } = room.members;
  const isHeard = () => Boolean(student.sent!.microphone && student.sent!.volume);
  await carryOut(beginClass, callStudent);
  // Without this check the later ones would also pass for a student who was never heard.
  expect(isHeard()).toBe(true);
  student.network!.cut();
  await room.time.pass(LATER_MS);
  student.switchMicrophone(1);
  await room.time.pass(LATER_MS);
  expect(isHeard()).toBe(false);
  student.network!.mend();
  await room.time.pass(QUIET_MS);
  expect(await room.differences()).toEqual([]);
  // Checked again after the reconnect, which must not bring the microphone back.
  expect(isHeard()).toBe(false);
});

// The colleague's press is often the same as the teacher's, because it undoes it. In the last row
// the timer already runs: the teacher pauses it, and the assistant lets it go on.
test.each<[what: string, before: Press[], order: Press, path: string, colleague: Press]>([
  ['closes the award list', [], press('rank list'), 'tools.add', press('rank list')],
  ['ends the question', [], press('question'), 'lesson_question.start', press('question')],
  ['closes the timer', [], press('timer'), 'lesson_timer.operate', press('timer')],
  ['lets the timer go on', [press('timer')], pauseOrGoOn, 'lesson_timer.operate', pauseOrGoOn],
])(
  'an order that was stored late is not repeated once a colleague has ordered otherwise: he %s',
  async (_what, before, order, path, colleague) => {
    const { teacher, assistant } = room.members;
    await carryOut(beginClass, ...before);
    // The teacher's first request is lost and his messages stop with it. The colleague orders 6 s
    // later, and the teacher is connected again 6 s after that.
    failNext(teacher, path, 'lost request', () => teacher.network!.lose(MESSAGES));
    order(teacher);
    await room.time.pass(LATER_MS);
    colleague(assistant);
    await room.time.pass(LATER_MS);
    teacher.network!.mend();
    await room.time.pass(SOON_MS);
    expect(await room.differences()).toEqual([]);
  },
);

test('a student who has signed in is not asked again by an older answer', async () => {
  const { student } = room.members;
  const isAsked = () => Boolean(student.page!.tools()!.running.value['sign-in']);
  await carryOut(beginClass, press('sign-in'));
  // Holds for the whole test, unlike failNext(). An answer asked for right at the reconnect comes
  // 12 s later, but the student signs in after 6 s, so it still describes him as not signed in.
  // The 20 s that follow leave time for it to arrive.
  room.faultOf = (name, path) =>
    name === student.name && path.endsWith('signinInit')
      ? { kind: 'late answer', ms: 2 * LATER_MS }
      : undefined;
  student.network!.cut();
  await room.time.pass(1000);
  student.network!.mend();
  await room.time.pass(LATER_MS);
  expect(isAsked()).toBe(true);
  student.reply('sign-in');
  await room.time.pass(SOON_MS);
  expect(isAsked()).toBe(false);
});

test.each<ToolName>(['random select', 'sign-in'])(
  'what a teacher has opened unheard is there for everybody once he has reloaded the page: %s',
  async (tool) => {
    const { teacher } = room.members;
    await carryOut(beginClass);
    teacher.network!.lose(MESSAGES);
    await room.time.pass(SOON_MS);
    press(tool)(teacher);
    await room.time.pass(1000);
    // The connection is not mended by hand, so what was opened has to come back with the new
    // entry.
    teacher.leave();
    teacher.enter();
    await room.time.pass(SOON_MS);
    // Not compared with true, since an open sign-in is described by a text.
    expect(teacher.page!.tools()!.running.value[tool]).toBeTruthy();
    expect(await room.differences()).toEqual([]);
  },
);

test.each<ToolName>(['random select', 'responder'])(
  'a close that reaches the server late spares what a colleague has opened since: %s',
  async (tool) => {
    const { teacher, assistant, student } = room.members;
    const isRunning = () => Boolean(student.page!.tools()!.running.value[tool]);
    await carryOut(beginClass, press(tool));
    // The teacher's close takes 6 s to arrive. The assistant closes the tool after 1 s and opens
    // it again after 2 s, so the late close meets a newer opening, which must still be there at
    // the end.
    room.faultOf = (name, path) =>
      name === teacher.name && path.endsWith('update_state')
        ? { kind: 'late request', ms: LATER_MS }
        : undefined;
    press(tool)(teacher);
    await room.time.pass(1000);
    press(tool)(assistant);
    await room.time.pass(1000);
    // Confirms that the assistant's first press was a close, so that his next one opens the tool
    // anew.
    expect(isRunning()).toBe(false);
    press(tool)(assistant);
    await room.time.pass(SOON_MS);
    expect(isRunning()).toBe(true);
    expect(await room.differences()).toEqual([]);
  },
);
