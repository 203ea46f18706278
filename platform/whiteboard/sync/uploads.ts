import { wait } from '@common/wait';
import { transfer } from '../../storage/transfer';
import type { TranscodeState } from '../wire';
import { boardAddress, boardHeaders, type HistoryAccess } from './history';

const ASK_MS = 500;

/** Uploads a file and returns its address; `onProgress` gets values from 0 to 1. */
export async function upload(
  access: HistoryAccess,
  file: File,
  kind: 'files' | 'documents',
  onProgress: (part: number) => void,
): Promise<string> {
  const address = `${boardAddress(access)}/${kind}?name=${encodeURIComponent(file.name)}`;
  const { url } = await transfer({
    method: 'POST',
    address,
    headers: boardHeaders(access),
    body: file,
    onProgress,
  });
  return url;
}

/** Polls a document's conversion until it has finished or failed. */
export async function transcode(
  access: HistoryAccess,
  task: string,
  onState: (state: TranscodeState) => void,
): Promise<void> {
  for (;;) {
    const response = await fetch(task, { headers: boardHeaders(access) });
    if (!response.ok) throw new Error(`The conversion answered ${response.status}`);
    const state = (await response.json()) as TranscodeState;
    onState(state);
    if (state.status === 'FINISHED' || state.status === 'ERROR') return;
    await wait(ASK_MS);
  }
}
