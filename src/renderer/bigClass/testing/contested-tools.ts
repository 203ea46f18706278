import type { Chance } from '@foundation/testing/seeded';
import type { ToolName } from './tools';
import type { Member, WholeClass } from './whole-class';

/** The room follows these at once; the server learns of them afterwards. */
const TOLD_FIRST = ['timer', 'question', 'rank list'] as const satisfies ToolName[];
const STORES = /(tools\.(add|update_state)|lesson_timer\.operate|lesson_question\.(start|stop))$/;
/** Every connection for messages; requests go on. */
const MESSAGES = '/';
const LATE_ANSWER_MS = 1500;
/** Once a colleague has left, everybody asks the server within this time. */
const ASKING_MS = 5000;

/** Teacher and assistant in any order, if both are in the room. */
function leadersOf(room: WholeClass, chance: Chance): [Member, Member] | undefined {
  const { teacher, assistant } = room.members;
  if (![teacher, assistant].every(({ page }) => page?.tools())) return undefined;
  return chance.oneOf([0, 1]) ? [teacher, assistant] : [assistant, teacher];
}

function press(room: WholeClass, { name, page }: Member, tool: ToolName): void {
  room.log(`${name}: ${tool}`);
  void page!.tools()!.press(tool);
}

/**
 * A leader's order about a tool reaches the server late, and by then nobody hears him. His colleague orders otherwise
 * before he is heard again.
 */
export async function contestTool(room: WholeClass, chance: Chance): Promise<void> {
  const leaders = leadersOf(room, chance);
  if (!leaders) return;
  const [first, second] = leaders;
  const tool = chance.oneOf(TOLD_FIRST);

  const { faultOf } = room;
  room.faultOf = (name, path) => {
    if (name !== first.name || !STORES.test(path)) return faultOf(name, path);
    room.faultOf = faultOf;
    room.log(`${name} is not heard any more`);
    first.network!.lose(MESSAGES);
    return { kind: 'lost request', ms: 0 };
  };
  press(room, first, tool);
  await room.time.pass(chance.between(4000, 9000));
  press(room, second, tool);
  await room.time.pass(chance.between(2000, 20_000));
  first.network!.mend();
}

/**
 * Two leaders open the random choice at the same moment, and one closes it, perhaps as the other one leaves. The
 * server's answers reach one of them late.
 */
export async function contestRandomSelect(room: WholeClass, chance: Chance): Promise<void> {
  const leaders = leadersOf(room, chance);
  if (!leaders) return;
  const [first, second] = leaders;
  const late = chance.oneOf(leaders).name;
  room.log(`${late} gets late answers`);
  const { faultOf } = room;
  room.faultOf = (name, path) =>
    name === late && STORES.test(path) ? { kind: 'late answer', ms: LATE_ANSWER_MS } : faultOf(name, path);

  if (!first.page!.tools()!.running.value['random select']) {
    press(room, first, 'random select');
    await room.time.pass(chance.between(0, 300));
    press(room, second, 'random select');
    await room.time.pass(chance.between(3000, 20_000));
  }
  const isLeaving = chance.isHit(0.5);
  if (isLeaving) {
    room.log(`${second.name} leaves`);
    second.leave();
    await room.time.pass(chance.between(0, ASKING_MS));
  }
  press(room, first, 'random select');
  await room.time.pass(ASKING_MS);
  if (isLeaving) second.enter();
  room.faultOf = faultOf;
}
