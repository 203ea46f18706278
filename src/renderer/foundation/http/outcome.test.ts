import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { untilAnswered } from './again';
import { FailureCodes, HttpFailure } from './http-failure';
import { carryOut } from './outcome';

const failure = (code: number, msg: string) => new HttpFailure({ url: 'begin', code, msg });
const refusal = failure(5, 'Not now');
const silence = failure(FailureCodes.NO_ANSWER, 'Failed to fetch');

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

test.each([
  ['the answer counts', ['begun'], [], 'begun'],
  ['a refusal counts at once', [refusal], [], refusal],
  ['after a lost answer what holds counts, however late it is known', [silence], [silence, 'begun'], 'begun'],
  ['a command that never reached the server has failed', [silence], [undefined], silence],
])('%s', async (_what, sent, told, expected) => {
  const next = (answers: unknown[]) => async () => {
    const answer = answers.shift();
    if (answer instanceof Error) throw answer;
    return answer;
  };
  const outcome = carryOut(next([...sent]), next([...told])).catch((error) => error);
  await vi.runAllTimersAsync();
  expect(await outcome).toBe(expected);
});

test('a question that nobody waits for any more is not repeated', async () => {
  const ask = vi.fn().mockRejectedValue(silence);
  await expect(untilAnswered(ask, () => false)).rejects.toBe(silence);
  const end = Date.now() + 1000;
  const asked = untilAnswered(ask, () => Date.now() < end).catch((error) => error);
  await vi.runAllTimersAsync();
  expect(await asked).toBe(silence);
  expect(ask).toHaveBeenCalledTimes(2);
});
