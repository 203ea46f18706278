/*
 * Runs the real check against a stubbed server answer, then asks whether the announced version
 * beats the stored one.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { startEntrance } from '../testing/entrance';

afterEach(() => void vi.unstubAllGlobals());

// Parts compare as numbers, so 1.10.0 beats 1.9.20, and a missing part counts as 0.
test.each([
  [undefined, '1.10.16', true],
  ['1.10.15', '1.10.15', false],
  ['1.10.15', '1.10.16', true],
  ['1.10.15', '1.9.20', false],
  ['1.9.20', '1.10.0', true],
  ['1.10', '1.10.1', true],
  ['1.10.1', '1.10', false],
  ['1.10.15', '', false],
])('told of %s before, %s is news: %s', async (checkedVersion, version, isNews) => {
  const { services } = startEntrance({ 'client.check_version': () => ({ version }) }, { checkedVersion });
  await services.updater.checkVersion();
  expect(services.updater.compareVersionWithLocal()).toBe(isNews);
});
