import type { Chance } from '@foundation/testing/seeded';
import type { ToolName } from './tools';
import type { Member, WholeClass } from './whole-class';

/** The room follows these at once; the server learns of them afterwards. */
const TOLD_FIRST = ['timer', 'question', 'rank list'] as const satisfies ToolName[];
const STORES = /(tools\.(add|update_state)|lesson_timer\.operate|lesson_question\.(start|stop))$/;
/** Every connection for messages; requests go on. */
const MESSAGES = '/';

/**
 * A leader's order about a tool reaches the server late, and by then nobody hears him. His colleague orders otherwise
 * before he is heard again.
 */
export async function contestTool(room: WholeClass, chance: Chance): Promise<void> {
  const { teacher, assistant } = room.members;
  const leaders = chance.oneOf([0, 1]) ? [teacher, assistant] : [assistant, teacher];
  if (!leaders.every(({ page }) => page?.tools())) return;
  const [first, second] = leaders as [Member, Member];
  const tool = chance.oneOf(TOLD_FIRST);
  const press = ({ name, page }: Member) => {
    room.log(`${name}: ${tool}`);
    void page!.tools()!.press(tool);
  };

  const { faultOf } = room;
  room.faultOf = (name, path) => {
    if (name !== first.name || !STORES.test(path)) return faultOf(name, path);
    room.faultOf = faultOf;
    room.log(`${name} is not heard any more`);
    first.network!.lose(MESSAGES);
    return { kind: 'lost request', ms: 0 };
  };
  press(first);
  await room.time.pass(chance.between(4000, 9000));
  press(second);
  await room.time.pass(chance.between(2000, 20_000));
  first.network!.mend();
}
