/*
 * Table tests for the inputs of a start: keys inside links, the order of versions, and the command
 * line with its refusals.
 */
import { expect, test } from 'vitest';
import { privateKeyOf } from '@common/invitation';
import { readArguments } from './arguments';
import { compareVersions } from '../updates/versions';

// A key ends at a slash or an ampersand. Broken percent codes, line breaks and 513 characters give
// undefined instead of an exception.
test.each([
  ['velmora:///?privateKey=K', 'K'],
  ['velmora://?privateKey=a%20b%2Fc', 'a b%2Fc'],
  ['velmora:///?from=mail&privateKey=K&x=1', 'K'],
  ['Join: velmora://?privateKey=K//copied from a class', 'K'],
  ['velmora:///?myprivateKey=K', undefined],
  ['velmora:///?privateKey=', undefined],
  ['velmora:///?privateKey=%E0%A4%A', undefined],
  ['velmora:///?privateKey=line%0Abreak', undefined],
  [`velmora:///?privateKey=${'k'.repeat(513)}`, undefined],
  ['/home/me/?privateKey=K', undefined],
])('the key of the link %s is %s', (link, key) => {
  expect(privateKeyOf(link)).toBe(key);
});

// Parts compare as numbers, so 10 is above 4, and a missing part counts as 0. An empty version is
// the oldest; the first start relies on that to clear the login.
test.each([
  ['1.10.15', '1.4.0', 1],
  ['1.3.9', '1.4.0', -1],
  ['1.4', '1.4.0', 0],
  ['', '1.4.0', -1],
])('version "%s" against "%s"', (one, other, sign) => {
  expect(Math.sign(compareVersions(one, other))).toBe(sign);
});

test('the last argument is a link unless it is an option', () => {
  // Only the origin of the address is kept: the path goes, and port 80 is the default of http.
  expect(
    readArguments(['--platform=http://127.0.0.1:80/x', '--headless', '--debug-port=0', 'velmora:///?a=1']),
  ).toEqual({ platform: 'http://127.0.0.1', headless: true, debugPort: 0, deepLink: 'velmora:///?a=1' });
});

test.each([
  ['--platform=nowhere'],
  ['--debug-port=x'],
  ['--data-dir='],
  ['--unknown'],
  ['--headless=no'],
  ['8787'],
  ['velmora:///?a=1', '--headless'],
])('the arguments %s are refused with a reason', (...given) => {
  expect(() => readArguments(given)).toThrow(/is no|not understood/);
});
