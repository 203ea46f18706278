/*
 * Queues three tasks under one key and one under another, then checks both the results and the
 * order in which the tasks began and ended.
 */
import { expect, test } from 'vitest';
import { Turns } from './turns';

test('tasks about the same thing run in turn, and of those that wait only the latest', async () => {
  const turns = new Turns();
  const steps: string[] = [];
  const step =
    (name: string, hasFailed = false) =>
    async () => {
      steps.push(`${name} begins`);
      // Gives the other key's task a chance to begin before this one ends.
      await Promise.resolve();
      steps.push(`${name} ends`);
      if (hasFailed) throw new Error(name);
      return name;
    };
  // All four calls are made before any task ends, so "last" replaces "dropped" while "first" still
  // runs; the failure of "first" doesn't hold up "last".
  const results = await Promise.allSettled([
    turns.take('a', step('first', true)),
    turns.take('a', step('dropped')),
    turns.take('a', step('last')),
    turns.take('b', step('other')),
  ]);
  expect(results.map((one) => (one.status === 'fulfilled' ? one.value : one.status))).toEqual([
    'rejected',
    undefined,
    'last',
    'other',
  ]);
  expect(steps).toEqual([
    ...['first begins', 'other begins', 'first ends', 'other ends', 'last begins', 'last ends'],
  ]);
});
