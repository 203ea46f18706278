import { unlessSilent } from '../../storage/transfer';

/** Reads a picture's size, but doesn't decode it. */
export async function openPicture(source: string | Blob): Promise<HTMLImageElement> {
  const address = typeof source === 'string' ? source : URL.createObjectURL(source);
  const picture = new Image();
  picture.crossOrigin = 'anonymous';
  try {
    await new Promise((resolve, reject) => {
      picture.onload = resolve;
      picture.onerror = () => reject(new Error('The picture could not be loaded'));
      picture.src = address;
    });
  } finally {
    if (address !== source) URL.revokeObjectURL(address);
  }
  return picture;
}

/** There is none at this address, and a later request would get the same answer. */
export class NoPicture extends Error {}

/** Of a page that is still being drawn, and of a server that has no time now. */
export const isPassing = (status: number): boolean => [202, 408, 429].includes(status) || status >= 500;

/** Whoever waits for a picture: while one comes, the others may only be waiting for their turn on the same line. */
const waiting = new Set<() => void>();

async function load(url: string, signal: AbortSignal): Promise<Blob> {
  const answer = await fetch(url, { priority: 'low', signal });
  if (isPassing(answer.status)) throw new Error(`The picture's server answered ${answer.status}`);
  if (!answer.ok) throw new NoPicture(`The picture's server answered ${answer.status}`);
  const follow = new TransformStream<Uint8Array, Uint8Array>({
    transform(part, file) {
      for (const isAlive of waiting) isAlive();
      file.enqueue(part);
    },
  });
  return new Response(answer.body?.pipeThrough(follow), answer).blob();
}

/** Empty without an answer, and for servers that the page may only show pictures of. */
export async function fetchPicture(url: string): Promise<Blob | undefined> {
  const line = new AbortController();
  try {
    return await unlessSilent((isAlive) => {
      waiting.add(isAlive);
      return load(url, line.signal).finally(() => waiting.delete(isAlive));
    });
  } catch (error) {
    // So `fetch` tells of both.
    if (error instanceof TypeError) return undefined;
    throw error;
  } finally {
    line.abort();
  }
}

/** No worker decodes drawings. */
export const isDrawing = ({ type }: Blob): boolean => type.startsWith('image/svg');

const dataAddress = (file: Blob): Promise<string> =>
  new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(reader.result as string);
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(file);
  });

export async function openFile(file: Blob): Promise<HTMLImageElement> {
  // With texts in HTML, as diagram programs write them, only drawings from a data address can be saved with the board.
  const source = isDrawing(file) ? await dataAddress(file) : file;
  return openPicture(source).catch(() => {
    throw new NoPicture('The file is no picture');
  });
}
