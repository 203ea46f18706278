/*
 * Streams a release's package to disk while counting and hashing it, and returns normally only if
 * both figures match the release.
 */
import { createHash } from 'node:crypto';
import { createWriteStream } from 'node:fs';
import { rm } from 'node:fs/promises';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { ReadableStream } from 'node:stream/web';
import type { Release } from './release';

/** Limit for the time without data, not for the whole download. */
const STALL_LIMIT_MS = 60_000;

/** Deletes the file when the download fails or its size or digest is wrong. */
export async function downloadPackage(
  feed: URL,
  { file, size, sha512 }: Release,
  path: string,
  onProgress: (percent: number) => void,
): Promise<void> {
  // Ends the request and the stream together, as both hang on its signal.
  const stall = new AbortController();
  // Runs from before the request, so a server that never answers is given up as well.
  const timer = setTimeout(() => stall.abort(new Error('The download has stalled')), STALL_LIMIT_MS);
  const hash = createHash('sha512');
  let received = 0;
  async function* check(pieces: AsyncIterable<Uint8Array>) {
    for await (const piece of pieces) {
      timer.refresh();
      received += piece.length;
      // The surplus is not written. `received` stays above `size`, so the comparison after the
      // pipeline fails.
      if (received > size) break;
      hash.update(piece);
      onProgress((received / size) * 100);
      yield piece;
    }
  }
  try {
    const answer = await fetch(new URL(file, feed), { signal: stall.signal, redirect: 'error' });
    if (!answer.ok || !answer.body) throw new Error(`The package was answered with ${answer.status}`);
    await pipeline(Readable.fromWeb(answer.body as ReadableStream), check, createWriteStream(path));
    // Size first: a download that was cut short needs no digest.
    if (received !== size || hash.digest('hex') !== sha512) throw new Error('The package is damaged');
  } catch (error) {
    await rm(path, { force: true });
    // After a stall the timer's error is thrown, whatever the broken stream reported.
    throw stall.signal.aborted ? stall.signal.reason : error;
  } finally {
    clearTimeout(timer);
  }
}
