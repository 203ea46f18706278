import { defineStore } from 'pinia';
import { computed, ref, shallowReactive, shallowRef } from 'vue';
import { NOTICE_KINDS, type ChatRow } from './chat-row';

/** Whose messages the list shows; the values of the server's filter. */
export const ChatFilters = { all: 1, viewers: 2, teachers: 3 } as const;
export type ChatFilter = (typeof ChatFilters)[keyof typeof ChatFilters];

const MOST_LIVE_ROWS = 1000;
/** While somebody reads further up, nothing vanishes before his eyes. */
const MOST_ROWS_WHILE_READING = 10_000;

/** The chat of the live: its messages, oldest first, and what is being answered. */
export const useChatStore = defineStore('liveChat', () => {
  const rows = shallowReactive<ChatRow[]>([]);
  const byId = new Map<string, ChatRow>();
  const discussIndex = ref<ChatFilter>(ChatFilters.all);
  /** The message or question that the next text answers. */
  const replyTo = shallowRef<ChatRow>();
  const isReading = ref(false);

  const shownRows = computed<readonly ChatRow[]>(() => {
    if (discussIndex.value === ChatFilters.all) return rows;
    const isTeachers = discussIndex.value === ChatFilters.teachers;
    return rows.filter((row) => row.isTeacher === isTeachers || NOTICE_KINDS.includes(row.kind));
  });

  const keep = (given: readonly ChatRow[]): ChatRow[] =>
    given.filter((row) => {
      if (byId.has(row.id)) return false;
      byId.set(row.id, row);
      return true;
    });

  function drop(from: number, count: number): void {
    for (const { id } of rows.splice(from, count)) byId.delete(id);
  }

  /** What has not been sent yet is nowhere else. */
  function forget(from: number, count: number): void {
    const unsent = rows.slice(from, from + count).filter(({ state }) => state);
    drop(from, count);
    rows.splice(from, 0, ...keep(unsent));
  }

  /** The older half of what has come live goes; history that somebody has opened stays. */
  function trim(): void {
    const first = rows.findIndex(({ isLive }) => isLive);
    const count = first < 0 ? 0 : rows.length - first;
    if (count > (isReading.value ? MOST_ROWS_WHILE_READING : MOST_LIVE_ROWS)) {
      forget(first, Math.floor(count / 2));
    }
  }

  return {
    rows,
    shownRows,
    discussIndex,
    replyTo,
    isReading,
    find: (id: string) => byId.get(id),
    add(given: readonly ChatRow[]): void {
      rows.push(...keep(given));
      trim();
    },
    /** Older ones. */
    addBefore(given: readonly ChatRow[]): void {
      rows.unshift(...keep(given));
    },
    /** The newest part of the history: what is missing comes in, and what the server has no more goes. */
    renew(stored: readonly ChatRow[], mayBeGone: ReadonlySet<string>): void {
      const ids = new Set(stored.map(({ id }) => id));
      const first = rows.findIndex(({ id }) => ids.has(id));
      const isGone = ({ id, kind, state, blockedWords }: ChatRow) =>
        mayBeGone.has(id) && !ids.has(id) && !state && !blockedWords && !NOTICE_KINDS.includes(kind);
      for (const { id } of rows.slice(Math.max(0, first)).filter(isGone)) this.remove(id);
      let place = Math.max(0, first) - 1;
      for (const row of stored) {
        if (byId.has(row.id)) place = rows.findIndex(({ id }) => id === row.id);
        else rows.splice(++place, 0, ...keep([row]));
      }
    },
    /** This teacher is reminded of the live that the message announces. */
    setReserved(id: string, isReserved: boolean): void {
      const row = byId.get(id);
      if (row) row.isReserved = isReserved;
    },
    remove(id: string): void {
      const place = rows.findIndex((row) => row.id === id);
      if (place >= 0) drop(place, 1);
      if (replyTo.value?.id === id) replyTo.value = undefined;
    },
  };
});
