/*
 * Turns picture sources into files on disk, either under a stamp that the caller gives or as
 * copies in the composer's folder. Downloads and data addresses pass checkPicture before anything
 * is written, while local files are judged by their place alone. ComposerPictures picks the way by
 * the form of the address, reserves a free name and then fills that file.
 */
import { copyFile, mkdir, open, rm, stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { SavedPicture } from '@common/channels';
import { fileWithin, pathOfAppAddress, pathOfFileAddress } from './safe-paths';

const LARGEST_PICTURE = 10 * 1024 * 1024;
const TOO_LARGE = 'The picture is larger than 10 MB';
const DOWNLOAD_TIMEOUT_MS = 10_000;

/** First bytes of the kinds that pages can show: PNG, JPEG, GIF, WebP, BMP. */
const PICTURE_STARTS = [/^\x89PNG/, /^\xff\xd8\xff/, /^GIF8/, /^RIFF.{4}WEBP/s, /^BM/];

function checkPicture(bytes: Buffer): Buffer {
  // With latin1 each byte becomes one character, so the patterns can match raw bytes. Twelve are
  // needed for WebP: RIFF, four bytes of any value, WEBP.
  const start = bytes.subarray(0, 12).toString('latin1');
  if (!PICTURE_STARTS.some((kind) => kind.test(start))) throw new Error('This is no picture');
  if (bytes.length > LARGEST_PICTURE) throw new Error(TOO_LARGE);
  return bytes;
}

function decodePicture(dataUrl: string): Buffer {
  const [, encoded] = /^data:image\/[\w.+-]+;base64,(.*)$/s.exec(dataUrl) ?? [];
  if (!encoded) throw new Error('This is no picture as a data address');
  return checkPicture(Buffer.from(encoded, 'base64'));
}

async function download(address: string): Promise<Buffer> {
  // The signal also covers reading the body, so a server that stalls halfway is cut off too.
  const response = await fetch(address, { signal: AbortSignal.timeout(DOWNLOAD_TIMEOUT_MS) });
  if (!response.ok || !response.body) throw new Error(`The picture's server answered ${response.status}`);
  const chunks: Uint8Array[] = [];
  let size = 0;
  for await (const chunk of response.body as unknown as AsyncIterable<Uint8Array>) {
    size += chunk.length;
    // Checked per chunk, so an endless answer stops soon after the limit instead of filling the
    // memory.
    if (size > LARGEST_PICTURE) throw new Error(TOO_LARGE);
    chunks.push(chunk);
  }
  return checkPicture(Buffer.concat(chunks));
}

/** Saves under the page's own stamp; the same stamp means the same picture. */
export async function savePicture(folder: string, stamp: string | number, dataUrl: string): Promise<string> {
  // The stamp becomes part of a path; "../42" would lead out of the folder.
  if (!/^\d+$/.test(String(stamp))) throw new Error(`${stamp} is no number to name a picture by`);
  const path = join(folder, `${stamp}_upload.png`);
  // Decoded before the folder is made, so a rejected picture leaves nothing behind.
  const bytes = decodePicture(dataUrl);
  await mkdir(folder, { recursive: true });
  await writeFile(path, bytes);
  return path;
}

/** Named by the time; pictures of the same millisecond take the next free name. */
async function reserveFile(folder: string): Promise<string> {
  await mkdir(folder, { recursive: true });
  for (let stamp = Date.now(); ; stamp += 1) {
    const path = join(folder, `${stamp}_upload.png`);
    try {
      // With 'wx' looking and creating are one step: it fails if the file exists, so two saves at
      // once cannot get the same name. The empty file holds the name until it is filled.
      await (await open(path, 'wx')).close();
      return path;
    } catch (error) {
      // Any other error would recur with every stamp and keep the loop running for ever.
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
    }
  }
}

/** Pictures on their way into a message: copies in one folder, wherever they come from. */
export class ComposerPictures {
  constructor(
    private readonly folder: string,
    private readonly readableFolders: string[],
    private readonly pagesFolder: string,
  ) {}

  async save(source: string): Promise<SavedPicture> {
    // Must come before the test for http: the client's own pages have http addresses too, and
    // would otherwise be downloaded instead of read from disk.
    const file = pathOfFileAddress(source) ?? pathOfAppAddress(source, this.pagesFolder);
    if (file) return await this.saveFile(file, /^file:/i.test(source) ? 'file' : 'remote');
    if (/^https?:/i.test(source)) return await this.saveBytes(await download(source), 'remote');
    if (/^data:image\//i.test(source)) return await this.saveBytes(decodePicture(source), 'base64');
    return { path: '', type: 'others' };
  }

  async clear(): Promise<void> {
    // With force a folder that was never made is no error; reserveFile creates it anew when
    // needed.
    await rm(this.folder, { recursive: true, force: true });
  }

  private async saveBytes(bytes: Buffer, type: SavedPicture['type']): Promise<SavedPicture> {
    const path = await reserveFile(this.folder);
    await writeFile(path, bytes);
    return { path, size: bytes.length, type };
  }

  private async saveFile(path: string, type: SavedPicture['type']): Promise<SavedPicture> {
    if (fileWithin([this.folder], path)) return { path, type };
    // The copy is taken from the resolved path that was checked, not from the address as given.
    const source = fileWithin([...this.readableFolders, this.pagesFolder], path);
    // Pasted markup can name any file of the machine; such a picture is one the client does not take.
    if (!source) return { path: '', type: 'others' };
    const copy = await reserveFile(this.folder);
    await copyFile(source, copy);
    return { path: copy, size: (await stat(copy)).size, type };
  }
}
