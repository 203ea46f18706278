/*
 * Writes pixels with 8 bits per channel as a PNG file: signature, header, one compressed block of
 * picture data and an end mark. Each part but the signature is framed with its length and
 * checksum.
 */
import { deflate } from 'node:zlib';
import { promisify } from 'node:util';

const compress = promisify(deflate);
const SIGNATURE = Buffer.from([137, 80, 78, 71, 13, 10, 26, 10]);

/**
 * CRC-32 of each single byte, so that a chunk takes one lookup per byte.
 */
const CHECKSUMS = Uint32Array.from({ length: 256 }, (_, byte) => {
  let sum = byte;
  for (let bit = 0; bit < 8; bit++) sum = sum & 1 ? 0xedb88320 ^ (sum >>> 1) : sum >>> 1;
  return sum;
});

function chunk(name: string, content: Buffer): Buffer {
  const body = Buffer.concat([Buffer.from(name), content]);
  let sum = 0xffffffff;
  for (const byte of body) sum = CHECKSUMS[(sum ^ byte) & 255]! ^ (sum >>> 8);
  const frame = Buffer.alloc(8);
  frame.writeUInt32BE(content.length);
  // The length counts the content alone, the checksum covers the name too. The shift makes the
  // number unsigned; a negative one would throw.
  frame.writeUInt32BE((sum ^ 0xffffffff) >>> 0, 4);
  return Buffer.concat([frame.subarray(0, 4), body, frame.subarray(4)]);
}

/** 3 channels: colour; 4: colour with transparency. */
export async function encodePng(
  pixels: Uint8Array | Uint8ClampedArray,
  width: number,
  height: number,
  channels: 3 | 4,
): Promise<Buffer> {
  const stride = width * channels;
  // Each row starts with a filter byte, left at 0 for unfiltered: two pixels of 3 channels make
  // rows of 7 bytes.
  const lines = Buffer.alloc((stride + 1) * height);
  for (let row = 0; row < height; row++) {
    lines.set(pixels.subarray(row * stride, (row + 1) * stride), row * (stride + 1) + 1);
  }
  const header = Buffer.alloc(13);
  header.writeUInt32BE(width);
  header.writeUInt32BE(height, 4);
  header.set([8, channels === 4 ? 6 : 2], 8);
  return Buffer.concat([
    SIGNATURE,
    chunk('IHDR', header),
    chunk('IDAT', await compress(lines, { level: 6 })),
    chunk('IEND', Buffer.alloc(0)),
  ]);
}
