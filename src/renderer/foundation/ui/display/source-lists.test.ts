/*
 * Checks that windowsOf drops desktops and the client's own windows and moves the last shared
 * window to the front.
 */
import { expect, test } from 'vitest';
import { windowsOf } from './source-lists';

const source = (sourceId: string, type: 0 | 1, sourceName = sourceId) =>
  ({ sourceId, type, sourceName, isMinimizeWindow: false }) as never;

test('own windows are no choice, and the one shared last stands first', () => {
  const sources = [source('1', 1), source('2', 0, 'Brinvo助手'), source('3', 0), source('4', 0)];
  expect(windowsOf(sources, '4').map(({ sourceId }) => sourceId)).toEqual(['4', '3']);
});
