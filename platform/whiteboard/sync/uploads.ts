/*
 * Sends files to the class's board address and follows the conversion of documents. Both functions
 * work on the caller's `HistoryAccess`: a signature renewed during one request is written into
 * that object and serves the later ones. `upload` handles a refusal itself because it goes through
 * `transfer`, whereas `transcode` leaves that to `askBoard`.
 */
import { wait } from '@common/wait';
import { transfer, TransferError } from '../../storage/transfer';
import type { TranscodeState } from '../wire';
import {
  askBoard,
  boardAddress,
  boardHeaders,
  FORBIDDEN,
  hasNewSignature,
  type HistoryAccess,
} from './history';

const ASK_MS = 500;

/** Uploads a file and returns its address; `onProgress` gets values from 0 to 1. */
export async function upload(
  access: HistoryAccess,
  file: File,
  kind: 'files' | 'documents',
  onProgress: (part: number) => void,
): Promise<string> {
  const address = `${boardAddress(access)}/${kind}?name=${encodeURIComponent(file.name)}`;
  // The headers are built on each call, so the second attempt carries the renewed signature.
  const send = () =>
    transfer({ method: 'POST', address, headers: boardHeaders(access), body: file, onProgress });
  const { url } = await send().catch(async (error) => {
    const isRefused = error instanceof TransferError && error.status === FORBIDDEN;
    if (isRefused && (await hasNewSignature(access))) return send();
    throw error;
  });
  return url;
}

/** Polls a document's conversion until it has finished or failed. */
export async function transcode(
  access: HistoryAccess,
  task: string,
  onState: (state: TranscodeState) => void,
): Promise<void> {
  // There is no time limit. A status of ERROR also returns normally, so callers learn of it only
  // through `onState`.
  for (;;) {
    const response = await askBoard(access, task);
    if (!response.ok) throw new Error(`The conversion answered ${response.status}`);
    const state = (await response.json()) as TranscodeState;
    onState(state);
    if (state.status === 'FINISHED' || state.status === 'ERROR') return;
    await wait(ASK_MS);
  }
}
