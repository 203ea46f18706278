/*
 * Builds the policy for four configurations and checks whether the `connect-src` directive holds a
 * bare `https:`, which allows requests to hosts on that scheme.
 */
import { expect, test } from 'vitest';
import { contentPolicy } from './content-policy';

const platform = 'http://127.0.0.1:1234';

test.each([
  [{ platform }, false],
  [{ platform, cloud: 'tencent' }, true],
  [{}, true],
  [{ cloud: 'platform' }, false],
])('with %o pages reach hosts outside the platform: %s', (config, isOpen) => {
  const [, requests = ''] = /connect-src ([^;]+)/.exec(contentPolicy(config)) ?? [];
  expect(requests.split(' ').includes('https:')).toBe(isOpen);
});
