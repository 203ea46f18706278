/*
 * Recognises a picture by its first bytes, not by a name or a declared type, and stores it under a
 * random key in the storage folder. The bytes read for the check are put back in front of the
 * rest, so the content is read once and never held whole.
 */
import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import type { CloudServices } from '../contract';
import { openObjects, type Content } from './objects';

export const LARGEST_PICTURE_BYTES = 10 * 1024 * 1024;

const SIGNS: [extension: string, sign: RegExp][] = [
  ['jpg', /^\xff\xd8\xff/],
  ['png', /^\x89PNG/],
  ['gif', /^GIF8/],
  ['webp', /^RIFF....WEBP/s],
];

/**
 * "RIFF", four bytes of any value and "WEBP" make 12.
 */
const LONGEST_SIGN = 12;

/**
 * One generator for both kinds of content: reading goes on where it stopped, while a second loop
 * over an array would start again.
 */
async function* piecesOf(content: Content | Buffer[]): AsyncGenerator<Buffer> {
  yield* content;
}

async function beginningOf(pieces: AsyncGenerator<Buffer>): Promise<Buffer> {
  let beginning = Buffer.alloc(0);
  // Asks by hand, because leaving a `for await` loop would close the generator. Content shorter
  // than 12 bytes simply ends the loop.
  while (beginning.length < LONGEST_SIGN) {
    const { done, value } = await pieces.next();
    if (done) break;
    beginning = Buffer.concat([beginning, value]);
  }
  return beginning;
}

/**
 * Keeps pictures that come from web pages, piece by piece. Gives the address, or undefined for a file that is no
 * picture, of which only the beginning is read.
 */
export function createPictureStore({ dataFolder, origin }: CloudServices) {
  const objects = openObjects(join(dataFolder, 'storage'));
  return async (folder: string, content: Content | Buffer[]): Promise<string | undefined> => {
    const pieces = piecesOf(content);
    try {
      const beginning = await beginningOf(pieces);
      // latin1 turns each byte into one character of the same number, so the patterns can name
      // bytes such as \xff.
      const text = beginning.subarray(0, LONGEST_SIGN).toString('latin1');
      const extension = SIGNS.find(([, sign]) => sign.test(text))?.[0];
      if (!extension) return undefined;
      const key = `${folder}/${randomUUID()}.${extension}`;
      const whole = async function* () {
        yield beginning;
        yield* pieces;
      };
      await objects.store(key, whole());
      return `${origin()}/local/storage/${key}`;
    } finally {
      // Ends the source also after a refusal or a failed write, when pieces are left unread.
      await pieces.return(undefined);
    }
  };
}
