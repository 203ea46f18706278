import { steadyNow } from '@common/steady-time';
import { wait } from '@common/wait';
import { isUnanswered, leaveTrace } from './http-failure';

interface Rules {
  /** Before each further try. Endless ones leave the end to the other two. */
  pauses: Iterable<number>;
  /** Whether another try may mend this failure. */
  goesOn?(error: unknown): boolean;
  /** False once nobody waits for it, or somebody has ordered otherwise. */
  isWanted?(): boolean;
}

/**
 * Tries a task until it works or is given up; then the last failure counts. Take one of its presets where it fits:
 * the README of `src/renderer` compares them.
 */
export async function again<Answer>(
  task: () => Promise<Answer>,
  { pauses, goesOn = () => true, isWanted = () => true }: Rules,
): Promise<Answer> {
  for (const pause of pauses) {
    try {
      return await task();
    } catch (error) {
      if (!goesOn(error) || !isWanted()) throw error;
      leaveTrace(error);
      await wait(pause);
      if (!isWanted()) throw error;
    }
  }
  return task();
}

/** The same pause each time, without an end. */
export function* every(pauseMs: number): Generator<number, never> {
  for (;;) yield pauseMs;
}

const ASK_AGAIN_MS = 3000;

/** Repeats a request until the server answers, be it with a refusal. */
export function untilAnswered<Answer>(ask: () => Promise<Answer>, isWanted?: () => boolean): Promise<Answer> {
  return again(ask, { pauses: every(ASK_AGAIN_MS), goesOn: isUnanswered, isWanted });
}

/** A teacher's connection at home may break for a minute or two. */
const PATIENCE_MS = 120_000;

/** For what belongs to long work, such as an upload. */
export function patiently<Answer>(ask: () => Promise<Answer>, signal?: AbortSignal): Promise<Answer> {
  const end = steadyNow() + PATIENCE_MS;
  return untilAnswered(ask, () => !signal?.aborted && steadyNow() < end);
}

/** Long enough for a server that restarts. */
export const GROWING_PAUSES_MS = [3000, 6000, 12_000, 24_000, 40_000];

/** For what nobody waits for: tries again for a minute or two, also after a refusal. */
export function insist<Answer>(task: () => Promise<Answer>): Promise<Answer> {
  return again(task, { pauses: GROWING_PAUSES_MS });
}

/** For what somebody waits for and the server may refuse at first: waits for an answer, and insists after a refusal. */
export function untilAccepted<Answer>(ask: () => Promise<Answer>, isWanted?: () => boolean): Promise<Answer> {
  return again(() => untilAnswered(ask, isWanted), { pauses: GROWING_PAUSES_MS, isWanted });
}
