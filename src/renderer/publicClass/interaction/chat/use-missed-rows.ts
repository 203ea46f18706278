import { leaveTrace } from '@foundation/http';
import { onScopeDispose } from 'vue';
import { usePublicClass } from '../../page';
import type { ChatRow } from './chat-row';
import { useChatStore } from './chat-store';
import { askNewest, askOlder } from './history-pages';
import { loadReservations } from './reservations';

const PAGE_SIZE = 100;
const MOST_PAGES = 10;
/** The server keeps a message a moment after it was heard, or later when its sender has a bad line. */
const AFTER_ENTRY_MS = [3000];
const AFTER_BREAK_MS = [0, 3000, 27_000];
const RETRY_MS = 10_000;

/** Brings in what was said, and takes out what was taken back, while no messages came. */
export function useMissedRows(): void {
  const { quorvoTim } = usePublicClass().services;
  const chat = useChatStore();
  /** Rows shown at the first break since the chat was complete: what was missed follows them. */
  let heard: ReadonlySet<string> | undefined;
  /** Rows shown at the latest break: only these can have been taken back unheard. */
  let shown: ReadonlySet<string> = new Set();
  let timer: ReturnType<typeof setTimeout> | undefined;
  /** Without unsent ones: the history that is asked for may be older than their next try. */
  const rowIds = () => new Set(chat.rows.filter(({ state }) => !state).map(({ id }) => id));

  /** The newest part of the history, back to something that was heard before. */
  async function load(before: ReadonlySet<string>, mayBeGone: ReadonlySet<string>): Promise<void> {
    let missed: ChatRow[] = [];
    let isAll = false;
    let isJoined = false;
    for (let page = 0; page < MOST_PAGES && !isAll && !isJoined; page += 1) {
      const { rows, isEnd } = await (page === 0 ? askNewest(PAGE_SIZE) : askOlder(missed, PAGE_SIZE));
      const ids = new Set(missed.map(({ id }) => id));
      missed = [...rows.filter(({ id }) => !ids.has(id)), ...missed];
      isAll = isEnd;
      isJoined = rows.some(({ id }) => before.has(id));
      if (before.size === 0) break;
    }
    chat.renew(missed, mayBeGone, isAll);
    void loadReservations(missed);
    if (!isJoined) chat.isAtStart = isAll;
  }

  function look(before: ReadonlySet<string>, [pause, ...later]: readonly number[]): void {
    clearTimeout(timer);
    if (pause === undefined) return;
    timer = setTimeout(async () => {
      const current = timer;
      const isKept = pause > 0;
      try {
        await load(before, isKept ? shown : new Set());
        if (timer !== current) return;
        heard = undefined;
        look(before, later);
      } catch (error) {
        leaveTrace(error);
        if (timer === current) look(before, [RETRY_MS, ...later]);
      }
    }, pause);
  }

  const subscriptions = [
    quorvoTim.on('tim_sdk_not_ready', () => {
      clearTimeout(timer);
      timer = undefined;
      shown = rowIds();
      heard ??= shown;
    }),
    quorvoTim.on('txIm-enter-room', () => {
      const pauses = heard ? AFTER_BREAK_MS : AFTER_ENTRY_MS;
      if (!heard) shown = rowIds();
      look((heard ??= shown), pauses);
    }),
    quorvoTim.on('gateway_back', () => look((heard ??= rowIds()), AFTER_BREAK_MS)),
  ];
  onScopeDispose(() => {
    subscriptions.forEach((end) => end());
    clearTimeout(timer);
    timer = undefined;
  });
}
