/*
 * Decodes a PNG data address into RGBA pixels in one synchronous pass. The header is checked
 * first, then the compressed pieces are joined and unpacked, and each row is rebuilt with the help
 * of the one above. A form it does not know gives undefined, while broken base64 or compressed
 * data throws.
 */
import { unzlibSync } from 'fflate';

const CHANNELS: Record<number, number> = { 2: 3, 6: 4 };
const PREFIX = 'data:image/png;base64,';

/**
 * Reads a thumbnail at once: the browser's own decoder only answers later, and the list of sources cannot
 * wait. Knows what screenshots are: eight bits, colours with or without alpha, not interlaced.
 */
export function decodePng(address: string): ImageData | undefined {
  if (!address.startsWith(PREFIX)) return undefined;
  const bytes = Uint8Array.from(atob(address.slice(PREFIX.length)), (letter) => letter.charCodeAt(0));
  const view = new DataView(bytes.buffer);
  // The first chunk's data begins at byte 16, after 8 bytes of signature, 4 of length and 4 of
  // type.
  const [width, height] = [view.getUint32(16), view.getUint32(20)];
  const [depth, colorType, interlaced] = [bytes[24], bytes[25], bytes[28]];
  const channels = CHANNELS[colorType ?? -1];
  if (depth !== 8 || !channels || interlaced) return undefined;
  return unfilter(unzlibSync(packedRows(bytes, view)), width, height, channels);
}

function packedRows(bytes: Uint8Array, view: DataView): Uint8Array {
  const parts: Uint8Array[] = [];
  for (let at = 8; at < bytes.length;) {
    const length = view.getUint32(at);
    const isData = view.getUint32(at + 4) === 0x49444154;
    if (isData) parts.push(bytes.subarray(at + 8, at + 8 + length));
    // Length, type and checksum take 4 bytes each, hence 12 beyond the data.
    at += length + 12;
  }
  const all = new Uint8Array(parts.reduce((size, part) => size + part.length, 0));
  let at = 0;
  for (const part of parts) {
    all.set(part, at);
    at += part.length;
  }
  return all;
}

function unfilter(rows: Uint8Array, width: number, height: number, channels: number): ImageData {
  const image = new ImageData(width, height);
  const stride = width * channels;
  let above = new Uint8Array(stride);
  for (let y = 0; y < height; y++) {
    // Each row is led by its filter byte: at 10 pixels of 3 channels, row 2 starts at 62.
    const start = y * (stride + 1);
    const filter = rows[start];
    const line = rows.slice(start + 1, start + 1 + stride);
    for (let x = 0; x < stride; x++) {
      const left = x >= channels ? line[x - channels]! : 0;
      const corner = x >= channels ? above[x - channels]! : 0;
      // `left` must be restored already, so x runs upwards. The byte array wraps the sum, as the
      // format wants: 250 + 10 is kept as 4.
      line[x]! += predict(filter, left, above[x]!, corner);
    }
    for (let x = 0; x < width; x++) {
      const to = (y * width + x) * 4;
      image.data[to + 3] = 255;
      for (let channel = 0; channel < channels; channel++) {
        image.data[to + channel] = line[x * channels + channel]!;
      }
    }
    above = line;
  }
  return image;
}

function predict(filter: number | undefined, left: number, up: number, corner: number): number {
  if (filter === 1) return left;
  if (filter === 2) return up;
  if (filter === 3) return (left + up) >> 1;
  if (filter !== 4) return 0;
  // With left 10, up 20 and corner 14 the guess is 16, the distances are 6, 4 and 2, and the
  // corner wins. On a tie left goes before up, and up before the corner.
  const guess = left + up - corner;
  const [toLeft, toUp, toCorner] = [left, up, corner].map((value) => Math.abs(guess - value)) as [
    number,
    number,
    number,
  ];
  if (toLeft <= toUp && toLeft <= toCorner) return left;
  return toUp <= toCorner ? up : corner;
}
