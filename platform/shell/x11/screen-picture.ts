import type { Bounds } from '@common/geometry';
import { XConnection } from './connection';

const BYTES_OF_PIXEL = 4;
/** Answers are put together piece by piece, so each had better be small. */
const STRIP_BYTES = 1 << 20;

/** The display's pixels are those of a bitmap file; only its head is missing. */
function bitmapHead(width: number, height: number): Buffer {
  const head = Buffer.alloc(66);
  head.write('BM');
  head.writeUInt32LE(head.length + width * height * BYTES_OF_PIXEL, 2);
  head.writeUInt32LE(head.length, 10);
  head.writeUInt32LE(40, 14);
  head.writeInt32LE(width, 18);
  const fromTheTop = -height;
  head.writeInt32LE(fromTheTop, 22);
  head.writeUInt16LE(1, 26);
  head.writeUInt16LE(BYTES_OF_PIXEL * 8, 28);
  // With masks for the colours the fourth byte, which can hold anything, is no opacity.
  const withMasks = 3;
  head.writeUInt32LE(withMasks, 30);
  [0xff0000, 0xff00, 0xff].forEach((mask, index) => head.writeUInt32LE(mask, 54 + index * 4));
  return head;
}

/** An area of the screen in its own pixels; undefined where there is no X server that shows the desktop. */
export async function takeX11Picture({ x, y, width, height }: Bounds): Promise<Buffer | undefined> {
  // Under Wayland the X server sees only its own programs.
  if (process.env.WAYLAND_DISPLAY) return undefined;
  const connection = await XConnection.open();
  if (!connection) return undefined;
  try {
    const rows = Math.max(1, Math.floor(STRIP_BYTES / (width * BYTES_OF_PIXEL)));
    const strips: Promise<Buffer>[] = [];
    for (let top = 0; top < height; top += rows) {
      const strip = { x, y: y + top, width, height: Math.min(rows, height - top) };
      strips.push(connection.getPixels(strip));
    }
    const pixels = await Promise.all(strips);
    const length = pixels.reduce((sum, strip) => sum + strip.length, 0);
    if (length !== width * height * BYTES_OF_PIXEL) return undefined;
    return Buffer.concat([bitmapHead(width, height), ...pixels]);
  } finally {
    connection.close();
  }
}
