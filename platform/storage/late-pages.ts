import { wait } from '@common/wait';

const ASK_MS = 1_000;
const ANSWER_MS = 10_000;
/** A server that starts anew goes on with the pages. */
const LONGEST_SILENCE_MS = 30_000;
const BEING_DRAWN = 202;

/**
 * Documents are open while their pages are still being drawn. After a page's picture could not be loaded this waits
 * for as long as the page is on its way. True: it is there now, and worth one more try.
 */
export async function isDrawnLater(address: string, signal: AbortSignal): Promise<boolean> {
  const ask = () =>
    fetch(address, {
      method: 'HEAD',
      signal: AbortSignal.any([signal, AbortSignal.timeout(ANSWER_MS)]),
    }).then(
      ({ status }) => status,
      () => 0,
    );
  let status = await ask();
  let heardAt = status ? performance.now() : -Infinity;
  while (status === BEING_DRAWN || (!status && performance.now() - heardAt < LONGEST_SILENCE_MS)) {
    if (status) heardAt = performance.now();
    await wait(ASK_MS);
    if (signal.aborted) return false;
    status = await ask();
  }
  return status === 200;
}
