import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import type { CloudServices } from '../contract';
import { openObjects } from './objects';

export const LARGEST_PICTURE_BYTES = 10 * 1024 * 1024;

const SIGNS: [extension: string, sign: RegExp][] = [
  ['jpg', /^\xff\xd8\xff/],
  ['png', /^\x89PNG/],
  ['gif', /^GIF8/],
  ['webp', /^RIFF....WEBP/s],
];

/** Keeps pictures that come from web pages; gives the address, or undefined for a file that is no picture. */
export function createPictureStore({ dataFolder, origin }: CloudServices) {
  const objects = openObjects(join(dataFolder, 'storage'));
  return async (folder: string, bytes: Buffer): Promise<string | undefined> => {
    const beginning = bytes.subarray(0, 12).toString('latin1');
    const extension = SIGNS.find(([, sign]) => sign.test(beginning))?.[0];
    if (!extension) return undefined;
    const key = `${folder}/${randomUUID()}.${extension}`;
    await objects.store(key, Readable.from([bytes]));
    return `${origin()}/local/storage/${key}`;
  };
}
