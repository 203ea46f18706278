import { bigClassIpc } from '@classroom/bridge';

const STORE_AGAIN_MS = 3000;
const MOST_TRIES = 10;

/**
 * Brings to the server what the room follows already, for whoever enters later: a failure is tried again as long
 * as it is wanted. True once it is stored.
 */
export async function keepStored(
  store: () => Promise<unknown>,
  isWanted: () => boolean = () => true,
): Promise<boolean> {
  for (let tries = 1; tries === 1 || isWanted(); tries += 1) {
    try {
      await store();
      return true;
    } catch (error) {
      bigClassIpc.consoleLog(error, 'warn');
      if (tries === MOST_TRIES) break;
      await new Promise((done) => setTimeout(done, STORE_AGAIN_MS));
    }
  }
  return false;
}
