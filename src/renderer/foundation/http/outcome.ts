import { untilAnswered } from './again';
import { isUnanswered } from './http-failure';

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
