/*
 * Opens the signalling connection for one live and turns what comes over it into refs for the
 * page. The greeting names the live and the token kept in local storage; the answer brings the
 * token for next time and a first state. That state and each later one go through `take`, which
 * also sets the clock that `secondsUntil` counts with. The end of the calling scope stops the
 * timers and closes the client.
 */
import { onScopeDispose, ref, shallowRef } from 'vue';
import { steadyNow } from '@common/steady-time';
import { SignallingClient, SignallingError } from '@platform/signalling/client';
import { ERROR_CODES } from '@platform/signalling/wire';
import { isEnglish } from './texts';
import {
  BOARD_EVENT,
  STATE_EVENT,
  VIEWER_PATH,
  type StateNews,
  type ViewerEntry,
  type ViewerRequests,
  type ViewerState,
} from './wire';
import type { Unsent } from './talk/lines';

const TOKEN_KEY = 'viewer';
const RETRY_MS = 2000;

type LinkState = 'connecting' | 'connected' | 'lost' | 'replaced' | 'refused';

/** The page's line to the platform: who this viewer is, and what the live looks like now. */
export function useLiveConnection(aliveId: string) {
  const entry = shallowRef<ViewerEntry>();
  const state = shallowRef<ViewerState>();
  const link = ref<LinkState>('connecting');
  const now = ref(steadyNow());
  const boardListeners = new Set<(record: string) => void>();
  /** Outlives the room, which begins anew with each session. */
  const unsent: Unsent = new Map();
  let serverAhead = 0;
  let retry: ReturnType<typeof setTimeout> | undefined;

  function take(news: StateNews): void {
    // How far the server's clock is ahead of the steady one here, so countdowns need no correct
    // clock on the viewer's side. News with `now` 10000 at steady time 4000 gives 6000; a tick at
    // 5000 then sets `now` to 11000.
    serverAhead = news.now - steadyNow();
    now.value = news.now;
    // Fields that the news leaves out keep their last value. A new object is needed, as a shallow
    // ref doesn't notice changes inside the old one.
    state.value = { ...state.value, ...news } as ViewerState;
  }

  const client = new SignallingClient({
    address: location.origin.replace(/^http/, 'ws') + VIEWER_PATH,
    greeting: () => ({
      op: 'enter',
      data: {
        alive_id: aliveId,
        token: localStorage.getItem(TOKEN_KEY) ?? '',
        language: isEnglish ? 'en' : 'zh',
        preview: document.cookie.includes('ko_token='),
      } satisfies ViewerRequests['enter'],
    }),
    onPush: (event, data) => {
      if (event === STATE_EVENT) take(data);
      else if (event === BOARD_EVENT) boardListeners.forEach((listener) => listener(data));
    },
    onGreeted(answer: ViewerEntry, resumed) {
      localStorage.setItem(TOKEN_KEY, answer.token);
      // A new session comes after a long break: groups, pictures and signatures begin anew with it.
      if (!resumed || !entry.value) entry.value = answer;
      // Taken for a resumed session too: `entry` stays as it was, but the state may have changed
      // during the break.
      take(answer.state);
    },
    onState(next) {
      if (next === 'connected' || next === 'replaced' || next === 'refused') link.value = next;
      else link.value = 'lost';
    },
  });

  async function open(): Promise<void> {
    // `open` can also be called from outside while a retry is pending; without this the retry
    // would open the client once more.
    clearTimeout(retry);
    link.value = 'connecting';
    try {
      await client.open();
      link.value = 'connected';
    } catch (error) {
      // Without a network, or after an error that is not the platform's own, it tries again in 2
      // s. Any other refusal stands until somebody calls `open`.
      const isLost = !(error instanceof SignallingError) || error.code === ERROR_CODES.noNetwork;
      if (!isLost) link.value = 'refused';
      else retry = setTimeout(() => void open(), RETRY_MS);
    }
  }
  void open();

  const clock = setInterval(() => (now.value = steadyNow() + serverAhead), 1000);
  onScopeDispose(() => {
    clearTimeout(retry);
    clearInterval(clock);
    client.close();
  });

  /** During a break it waits for the connection. Rejects with the platform's words for the user. */
  function ask<Op extends Exclude<keyof ViewerRequests, 'enter'>>(
    op: Op,
    ...[data]: ViewerRequests[Op] extends undefined ? [] : [ViewerRequests[Op]]
  ): Promise<unknown> {
    return client.request(op, data, { waits: true });
  }

  // Rounds up and stops at zero: 1200 ms ahead gives 2, a moment in the past 0. Reading `now`
  // makes computed values and templates that use it follow the clock.
  const secondsUntil = (moment: number) => Math.max(0, Math.ceil((moment - now.value) / 1000));
  /** Until the end of the calling scope. */
  function onBoardRecord(listener: (record: string) => void): void {
    boardListeners.add(listener);
    onScopeDispose(() => boardListeners.delete(listener));
  }

  return { entry, state, link, open, ask, secondsUntil, onBoardRecord, unsent };
}

export type LiveConnection = ReturnType<typeof useLiveConnection>;
