/*
 * Checks the content hash of files and the decoding of data addresses.
 */
import { createHash } from 'node:crypto';
import { expect, test } from 'vitest';
import { dataUrlToFile, fileMd5 } from './files';

test('a large file is named by its first 10 MiB', async () => {
  // 251 doesn't divide 10 MiB, so the second half starts with 235 instead of 0 and hashing the
  // wrong half would show.
  const bytes = new Uint8Array(20 * 2 ** 20).map((_, index) => index % 251);
  const expected = createHash('md5').update(bytes.subarray(0, 10_485_760)).digest('hex');
  await expect(fileMd5(new Blob([bytes]))).resolves.toBe(expected);
});

test('a data address becomes a file', async () => {
  const file = dataUrlToFile('data:image/png;base64,AP8=', 'a.png');
  expect([file.name, file.type]).toEqual(['a.png', 'image/png']);
  // 255 proves that bytes are kept as they are and not encoded as text.
  expect(new Uint8Array(await file.arrayBuffer())).toEqual(new Uint8Array([0, 255]));
  expect(() => dataUrlToFile('http://a/b.png', 'a.png')).toThrow('Not a Base64 data address');
});
