import { afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { ImCustomMsgKinds as Kinds } from '@classroom/constants/im-messages';
import { loadMember, WholeClass, type Member } from './whole-class';

/** Longer than a request is repeated. */
const BREAK_MS = 150_000;
/** Then nobody asks the server by himself when the teacher drops out. */
const QUIET_MS = 45_000;
/** The messages' connection comes back within this time. */
const SOON_MS = 20_000;

let load: Awaited<ReturnType<typeof loadMember>>;
let room: WholeClass;
beforeAll(async () => void (load = await loadMember()));
beforeEach(async () => {
  room = await WholeClass.open(load, () => 0);
  const { teacher, assistant, student } = room.members;
  for (const member of [teacher, assistant, student]) member.enter();
  await room.time.pass(5000);
});
afterEach(() => room.close());

const manage = ({ page }: Member) => page!.services.courseManage;

const beginClass = (teacher: Member) => void manage(teacher).classBegin();

/** The line breaks with the order's request: on the way there, or before its answer comes. Resolves soon after the break. */
async function breakAt(
  { name, network }: Member,
  path: string,
  kind: 'lost request' | 'lost answer',
  order: () => void,
): Promise<void> {
  room.faultOf = (sender, asked) => {
    if (sender !== name || !asked.endsWith(path)) return undefined;
    room.faultOf = () => undefined;
    setTimeout(() => network!.cut());
    return { kind, ms: 0 };
  };
  order();
  await room.time.pass(BREAK_MS);
  expect(network!.isDown).toBe(true);
  network!.mend();
  await room.time.pass(SOON_MS);
}

const pressRandomSelect = ({ page }: Member) => void page!.tools()!.press('random select');

interface Order {
  /** Of the request. */
  path: string;
  give(teacher: Member): void;
  prepare?(teacher: Member): void;
}

test.each<[what: string, order: Order]>([
  ['the class begins', { path: 'lesson.state', give: (teacher) => void manage(teacher).classBegin() }],
  [
    'the class ends',
    { path: 'lesson.state', prepare: beginClass, give: (teacher) => void manage(teacher).classOver() },
  ],
  [
    'the class becomes longer',
    { path: 'set_delay', prepare: beginClass, give: (teacher) => teacher.prolong() },
  ],
  ['a tool opens', { path: 'tools.add', prepare: beginClass, give: pressRandomSelect }],
  [
    'a tool closes',
    {
      path: 'tools.update_state',
      prepare(teacher) {
        beginClass(teacher);
        setTimeout(() => pressRandomSelect(teacher), 10_000);
      },
      give: pressRandomSelect,
    },
  ],
])(
  'what the server did as the line broke holds for everybody soon after the break: %s',
  async (_what, order) => {
    const { teacher } = room.members;
    order.prepare?.(teacher);
    await room.time.pass(QUIET_MS);
    await breakAt(teacher, order.path, 'lost answer', () => order.give(teacher));
    expect(await room.differences()).toEqual([]);
  },
);

test('who was called onto the podium as the line broke stands there soon after the break', async () => {
  const { teacher, student } = room.members;
  beginClass(teacher);
  await room.time.pass(QUIET_MS);
  await breakAt(teacher, 'student_platform.state', 'lost request', () =>
    teacher.order(Kinds.UPTO_PLATFORM_MSG, 'student', 1),
  );
  expect(student.sees(student)).toBe(true);
});
