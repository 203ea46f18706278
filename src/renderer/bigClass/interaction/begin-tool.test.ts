/*
 * Checks that two members who begin the same tool at nearly the same time end up with the same
 * result on every client, whichever message arrives first. A helper plays the begins as one client
 * sees them, and returns whose tool is shown, followed by the store and withdraw steps of that
 * client's own begin.
 */
import { expect, test, vi } from 'vitest';
import { ToolKindConstants as Tools } from '@classroom/constants';
import { beginTool } from './begin-tool';

/** A client's reaction to two begins that follow each other, its own or others'. */
function live(own: string, order: string[], isRunning = true) {
  vi.useFakeTimers({ now: Date.now() + 60_000 });
  const steps: string[] = [];
  let shown = '';
  for (const userId of order) {
    const step = (name: string) => () => void (userId === own && steps.push(name));
    // Nothing is shown before the first begin, so just the second can be contested.
    beginTool(Tools.ATTENDANCE, userId, isRunning && shown !== '', {
      apply: () => (shown = userId),
      ...(userId === own && { store: step('store'), withdraw: step('withdraw') }),
    });
    // One second lies within the five in which begins compete.
    vi.advanceTimersByTime(1000);
  }
  vi.useRealTimers();
  return [shown, ...steps];
}

test.each([
  { who: 'a student', own: 'lu_1', first: ['lt_1'], second: ['lt_1'] },
  { who: 'the one whose begin counts', own: 'lt_1', first: ['lt_1', 'store'], second: ['lt_1', 'store'] },
  { who: 'the other one', own: 'la_1', first: ['lt_1', 'withdraw'], second: ['lt_1', 'withdraw'] },
])('two begin a tool at the same moment: $who', ({ own, first, second }) => {
  // 'lt_1' counts in both orders. If 'la_1' arrives first it is shown for a second and then
  // replaced.
  expect(live(own, ['lt_1', 'la_1'])).toEqual(first);
  expect(live(own, ['la_1', 'lt_1'])).toEqual(second);
});

test('a tool that begins once the other has ended counts', () => {
  // Without a running tool there is no contest, so the own begin is applied with neither store nor
  // withdraw.
  expect(live('la_1', ['lt_1', 'la_1'], false)).toEqual(['la_1']);
});
