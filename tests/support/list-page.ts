import { createApp, h, nextTick, reactive, shallowRef } from 'vue';
import { UiVirtualList } from '@foundation/ui';

/** A page with a chat of unequal rows, for tests and measurements. */

interface Row {
  id: number;
  text: string;
}

interface ChatList {
  element: HTMLElement;
  scrollToRow(key: number, edge?: 'start' | 'end', behavior?: ScrollBehavior): Promise<boolean>;
  scrollToStart(behavior?: ScrollBehavior): Promise<void>;
  scrollToEnd(behavior?: ScrollBehavior): Promise<void>;
}

const QUESTION = 'May I ask about the third step of this proof? ';
const rowsFrom = (first: number, count: number): Row[] =>
  Array.from({ length: count }, (_, index) => {
    const id = first + index;
    return { id, text: `${id}: ${QUESTION.repeat(1 + (Math.abs(id * 7) % 5))}` };
  });

const chat = reactive({ rows: [] as Row[], isOpen: false });
const list = shallowRef<ChatList | null>(null);
export const chatList = () => list.value!;

const ChatPage = () => [
  h('h1', QUESTION),
  chat.isOpen &&
    h(
      UiVirtualList<Row>,
      {
        ref: list,
        style: 'width: 300px; height: 600px',
        rows: chat.rows,
        keyOf: ({ id }) => id,
        staysAtEnd: true,
        isOneStop: true,
      },
      {
        before: () => h('button', 'Earlier messages'),
        default: ({ row }: { row: Row }) => h('p', { style: 'margin: 6px 0' }, row.text),
      },
    ),
  h('button', 'Send'),
];
createApp(ChatPage).mount(document.body.appendChild(document.createElement('main')));

export const frame = () => new Promise((done) => requestAnimationFrame(() => setTimeout(done)));

/** Milliseconds until the change is laid out. */
async function timed(change: () => void): Promise<number> {
  const start = performance.now();
  change();
  await nextTick();
  void document.body.offsetHeight;
  return performance.now() - start;
}

export async function open(count: number): Promise<number> {
  Object.assign(chat, { isOpen: false, rows: rowsFrom(1, count) });
  await frame();
  return timed(() => (chat.isOpen = true));
}

export function addRows(count: number): Promise<number> {
  const rows = rowsFrom(chat.rows.at(-1)!.id + 1, count);
  return timed(() => chat.rows.push(...rows));
}

export function addBefore(count: number): Promise<number> {
  const rows = [...rowsFrom(chat.rows[0]!.id - count, count), ...chat.rows];
  return timed(() => (chat.rows = rows));
}

const rowElement = (id: number) => document.querySelector<HTMLElement>(`[data-row="${id}"]`);

/** Resizes a row, as a picture that loads late does. */
export function grow(id: number): void {
  rowElement(id)!.style.height = '300px';
}

/** Where a row stands in the view, whole pixels from its top; undefined for a row outside of the page. */
export function placeOf(id: number): number | undefined {
  const row = rowElement(id)?.getBoundingClientRect();
  return row && Math.round(row.top - chatList().element.getBoundingClientRect().top);
}

/** Pixels below the view. */
export function restBelow(): number {
  const { scrollHeight, scrollTop, clientHeight } = chatList().element;
  return Math.round(scrollHeight - scrollTop - clientHeight);
}

export const rowsInPage = () => document.querySelectorAll('[data-row]').length;
