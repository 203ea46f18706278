import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ImCustomMsgKinds as Kinds } from '@common/class-message-kinds';
import { installFakeShell } from '@foundation/testing/fake-shell';
import { sayUntilHeard } from './tell-room';

beforeEach(() => {
  vi.useFakeTimers();
  installFakeShell();
});
afterEach(() => void vi.useRealTimers());

const silence = new Error('No answer');
/** A colleague's order has come since the question. */
const ORDERED = 'ordered';

test.each<[what: string, answers: (boolean | Error | typeof ORDERED)[], said: number, isHeard: boolean]>([
  ['says it again while the server holds it', [true], 2, true],
  ['says nothing without an answer', [silence, silence, true], 2, true],
  ['ends once the server holds something else', [silence, false], 1, false],
  ["asks again when a colleague's order came before the answer", [ORDERED, false], 1, false],
])('after a failed try a client %s', async (_what, answers, said, isHeard) => {
  let hear = (_message: { userId: string }) => {};
  const on = (_name: string, listener: typeof hear) => ((hear = listener), () => {});
  const say = vi.fn().mockResolvedValueOnce(false).mockResolvedValue(true);
  const isHeld = async () => {
    const answer = answers.shift();
    if (answer instanceof Error) throw answer;
    if (answer === ORDERED) hear({ userId: 'assistant' });
    return Boolean(answer);
  };
  const services = { quorvoMsg: { isConnected: true, isSending: () => false, on } } as never;
  const heard = sayUntilHeard(services, Kinds.RANK_LIST_MSG, say, { isHeld, isNews: true });
  await vi.runAllTimersAsync();
  expect([await heard, say.mock.calls.length, answers]).toEqual([isHeard, said, []]);
});

test('nothing is said again while a newer order of the same client is on its way', async () => {
  const [say, isSending] = [vi.fn(async () => true), vi.fn(() => true)];
  let isWanted = true;
  const services = { quorvoMsg: { isConnected: true, isSending, on: () => () => {} } } as never;
  const heard = sayUntilHeard(services, Kinds.RANK_LIST_MSG, say, { isWanted: () => isWanted });
  await vi.advanceTimersByTimeAsync(7000);
  // It has gone out, and is carried out here.
  isSending.mockReturnValue(false);
  isWanted = false;
  await vi.runAllTimersAsync();
  expect([await heard, say.mock.calls.length]).toEqual([false, 0]);
});
