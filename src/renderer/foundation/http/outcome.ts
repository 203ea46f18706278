import { steadyNow } from '@common/steady-time';
import { wait } from '@common/wait';
import { isUnanswered } from './http-failure';

const ASK_AGAIN_MS = 3000;

/**
 * Repeats a request until the server answers, be it with a refusal. Once `isWanted` is false, the last
 * failure counts.
 */
export async function untilAnswered<Answer>(
  ask: () => Promise<Answer>,
  isWanted: () => boolean = () => true,
): Promise<Answer> {
  for (;;) {
    try {
      return await ask();
    } catch (error) {
      if (!isUnanswered(error) || !isWanted()) throw error;
      await wait(ASK_AGAIN_MS);
      if (!isWanted()) throw error;
    }
  }
}

/** A teacher's connection at home may break for a minute or two. */
const PATIENCE_MS = 120_000;

/** For what belongs to long work, such as an upload. */
export function patiently<Answer>(ask: () => Promise<Answer>, signal?: AbortSignal): Promise<Answer> {
  const end = steadyNow() + PATIENCE_MS;
  return untilAnswered(ask, () => !signal?.aborted && steadyNow() < end);
}

/**
 * Sends a command whose effect others depend on. Should its answer be lost, `findOut` asks what holds: it
 * gives what the answer would have said, or undefined when the server has not done it. Rejects only when
 * nothing has changed. Whoever waits can be told by `onSilence` that it takes longer.
 *
 * `const times = await carryOut(() => beginLesson(), async () => (await readLesson()).times)`
 */
export async function carryOut<Answer>(
  send: () => Promise<Answer>,
  findOut: () => Promise<Answer | undefined>,
  onSilence?: (failure: unknown) => void,
): Promise<Answer> {
  try {
    return await send();
  } catch (failure) {
    if (!isUnanswered(failure)) throw failure;
    onSilence?.(failure);
    const outcome = await untilAnswered(findOut);
    if (outcome === undefined) throw failure;
    return outcome;
  }
}
