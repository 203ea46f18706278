import { defineStore } from 'pinia';
import { computed, ref, shallowReactive, shallowRef, toRaw } from 'vue';
import { NOTICE_KINDS, settle, type ChatRow } from './chat-row';

/** Authors whose messages the list shows; the values of the server's filter. */
export const ChatFilters = { all: 1, viewers: 2, teachers: 3 } as const;
export type ChatFilter = (typeof ChatFilters)[keyof typeof ChatFilters];

const MOST_LIVE_ROWS = 1000;
/** While somebody reads further up, nothing vanishes before his eyes. */
const MOST_ROWS_WHILE_READING = 10_000;

/** The chat of the live: its messages, oldest first, and what is being answered. */
export const useChatStore = defineStore('liveChat', () => {
  /** Grows at its end; every other change makes a new list, for one that is watched moves thousands of rows slowly. */
  const rows = shallowRef(shallowReactive<ChatRow[]>([]));
  const byId = new Map<string, ChatRow>();
  function find(id: string): ChatRow | undefined {
    const row = byId.get(id);
    return row && shallowReactive(row);
  }
  const discussIndex = ref<ChatFilter>(ChatFilters.all);
  /** The message or question that the next text answers. */
  const replyTo = shallowRef<ChatRow>();
  const isReading = ref(false);
  /** The server has nothing older. */
  const isAtStart = ref(false);

  const shownRows = computed<readonly ChatRow[]>(() => {
    if (discussIndex.value === ChatFilters.all) return rows.value;
    const isTeachers = discussIndex.value === ChatFilters.teachers;
    return rows.value.filter((row) => row.isTeacher === isTeachers || NOTICE_KINDS.includes(row.kind));
  });

  /** Id → who has written it. A history that is on its way may still have these. */
  const takenBack = new Map<string, string>();

  function keep(given: readonly ChatRow[]): ChatRow[] {
    const kept: ChatRow[] = [];
    for (const row of given) {
      const { id, author } = row;
      if (byId.has(id) || (takenBack.size > 0 && takenBack.get(id) === author)) continue;
      byId.set(id, row);
      kept.push(row);
    }
    return kept;
  }

  function change(edit: (list: ChatRow[]) => void): void {
    const list = [...toRaw(rows.value)];
    edit(list);
    rows.value = shallowReactive(list);
  }

  function drop(list: ChatRow[], from: number, count: number): void {
    for (const { id } of list.splice(from, count)) byId.delete(id);
  }

  /**
   * Removes a message that was taken back: an answer to it can't be written any more. One that only makes room for
   * others can still be answered.
   */
  function removeFrom(list: ChatRow[], row: ChatRow): void {
    drop(list, list.indexOf(row), 1);
    if (replyTo.value?.id === row.id) replyTo.value = undefined;
  }

  /** How many have come live, at the most: only then is it worth while to count them. */
  let mostLive = 0;

  /** The older half of what has come live goes, and what lies before it: both come back as history. */
  function trim(): void {
    const limit = isReading.value ? MOST_ROWS_WHILE_READING : MOST_LIVE_ROWS;
    if (mostLive <= limit) return;
    const all = toRaw(rows.value);
    const first = all.findIndex(({ isLive }) => isLive);
    const count = first < 0 ? 0 : all.length - first;
    mostLive = count > limit ? Math.ceil(count / 2) : count;
    if (count <= limit) return;
    change((list) => {
      const half = Math.floor(count / 2);
      // Unsent messages are stored nowhere else.
      const unsent = list.slice(0, first + half).filter(({ state }) => state);
      drop(list, 0, first + half);
      list.unshift(...keep(unsent));
    });
    isAtStart.value = false;
  }

  return {
    rows,
    shownRows,
    discussIndex,
    replyTo,
    isReading,
    isAtStart,
    find,
    add(given: readonly ChatRow[]): void {
      rows.value.push(...keep(given));
      mostLive += given.length;
      trim();
    },
    /** Adds a page of the history before the first row. */
    addBefore(given: readonly ChatRow[]): void {
      change((list) => list.unshift(...keep(given)));
    },
    /**
     * The newest part of the history, or all of it: what is missing comes in, and what the server has no more goes.
     */
    renew(stored: readonly ChatRow[], mayBeGone: ReadonlySet<string>, isAll = false): void {
      const ids = new Set(stored.map(({ id }) => id));
      const isGone = ({ id, kind, state, blockedWords }: ChatRow) =>
        mayBeGone.has(id) && !ids.has(id) && !state && !blockedWords && !NOTICE_KINDS.includes(kind);
      change((list) => {
        const first = () =>
          Math.max(
            0,
            list.findIndex(({ id }) => ids.has(id)),
          );
        for (const row of list.slice(isAll ? 0 : first()).filter(isGone)) removeFrom(list, row);
        let place = first() - 1;
        for (const row of stored) {
          const known = find(row.id);
          if (known) {
            // An older answer may know it as no question yet; none becomes a plain message again.
            known.type = Math.max(known.type, row.type);
            // Only the answer was lost.
            if (known.state) settle(known, row);
            place = list.findIndex(({ id }) => id === row.id);
          } else list.splice(++place, 0, ...keep([row]));
        }
      });
    },
    /** This teacher is reminded of the live that the message announces. */
    setReserved(id: string, isReserved: boolean): void {
      const row = find(id);
      if (row) row.isReserved = isReserved;
    },
    remove(id: string): void {
      const row = byId.get(id);
      if (row) change((list) => removeFrom(list, row));
    },
    /** `author` as the order's sender gives it: viewers can only take back their own messages. */
    takeBack(id: string, author: string): void {
      takenBack.set(id, author);
      if (byId.get(id)?.author === author) this.remove(id);
    },
  };
});
