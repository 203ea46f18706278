import type { TranscodeState } from '../wire';
import { boardAddress, boardHeaders, type HistoryAccess } from './history';

const ASK_MS = 500;

/** Stores a file beside the board and gives its address; `onProgress` gets parts of 1. */
export function upload(
  access: HistoryAccess,
  file: File,
  kind: 'files' | 'documents',
  onProgress: (part: number) => void,
): Promise<string> {
  return new Promise((resolve, reject) => {
    const request = new XMLHttpRequest();
    request.open('POST', `${boardAddress(access)}/${kind}?name=${encodeURIComponent(file.name)}`);
    for (const [name, value] of Object.entries(boardHeaders(access))) request.setRequestHeader(name, value);
    request.setRequestHeader('content-type', file.type || 'application/octet-stream');
    request.upload.onprogress = ({ loaded, total }) => onProgress(total > 0 ? loaded / total : 0);
    request.onerror = () => reject(new Error('The file could not be stored'));
    request.onload = () => {
      if (request.status === 200) resolve((JSON.parse(request.responseText) as { url: string }).url);
      else reject(new Error(`The file was refused (${request.status})`));
    };
    request.send(file);
  });
}

/** Follows a document on its way to page pictures. */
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
    await new Promise((resolve) => setTimeout(resolve, ASK_MS));
  }
}
