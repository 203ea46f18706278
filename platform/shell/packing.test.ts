/*
 * Packs values into text, unpacks them and compares what arrives, with Node's base64 at both ends.
 * Each row gives a kind of value, what is sent and what is expected.
 */
import { expect, test } from 'vitest';
import { nodeBase64 } from './node-base64';
import { pack, unpack } from './packing';

const copy = (...values: unknown[]) => unpack(pack(values, nodeBase64), nodeBase64);

test.each([
  ['bytes at any depth', { list: [new Uint8Array([0, 255])] }, { list: [new Uint8Array([0, 255])] }],
  [
    'buffers of every kind',
    [Buffer.from('a'), new Uint16Array([1]).buffer],
    [new Uint8Array([97]), new Uint8Array([1, 0])],
  ],
  ['part of a larger buffer', new Uint8Array([1, 2, 3, 4]).subarray(1, 3), new Uint8Array([2, 3])],
  [
    'absent and functional values',
    { a: undefined, f() {}, list: [undefined, null] },
    { list: [undefined, null] },
  ],
  [
    'records that look like marks',
    [{ $bytes: 'x' }, { $none: 1 }, { $$none: 1 }],
    [{ $bytes: 'x' }, { $none: 1 }, { $$none: 1 }],
  ],
  [
    'a mark with other keys',
    { $bytes: 'x', $none: 1, b: { $bytes: 'y' } },
    { $bytes: 'x', $none: 1, b: { $bytes: 'y' } },
  ],
])('%s travel', (_name, value, arrived) => {
  // An undefined travels beside each value, which also checks that an absent value at the top
  // level keeps its place.
  const [found, second] = copy(value, undefined);
  expect(found).toEqual(arrived);
  expect(second).toBeUndefined();
});
