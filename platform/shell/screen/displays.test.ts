/*
 * Checks that `Displays.look` ignores a report holding only the display with id 0 once it knows a
 * real one.
 */
import { expect, test } from 'vitest';
import type { DevToolsSession } from '../browser/devtools';
import { Displays } from './displays';

test('while all displays are off, the last ones count', async () => {
  const displays = new Displays();
  const look = (id: string, width: number) => {
    const screenInfos = [{ id, left: 0, top: 0, width, height: width, isPrimary: true }];
    return displays.look({ send: async () => ({ screenInfos }) } as unknown as DevToolsSession);
  };
  // The third look is compared with 1920, not with the ignored 64.
  const seen = [await look('78', 1920), await look('0', 64), await look('78', 1280)];
  expect(seen).toEqual([true, false, true]);
});
