import { unzip, type UnzipFileInfo } from 'fflate';
import { UnreadableDocument } from './problems';
import { parseXml, type Element } from './xml';

const PICTURE_TYPES: Record<string, string> = {
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  gif: 'image/gif',
  svg: 'image/svg+xml',
  webp: 'image/webp',
};

/** Larger ones are scaled down: each page, and each of its clicks, holds its pictures. */
const LARGEST_PICTURE_BYTES = 300_000;
const LONGEST_SIDE = 1920;

/** All parts together: a small file can hold more than the memory takes. */
const MOST_BYTES = 512 * 1024 * 1024;

/** An office file: a zip of XML parts that refer to each other by ids. */
export interface OfficePackage {
  part(path: string): Element | undefined;
  /** Paths of what a part refers to, by id. */
  relations(path: string): Record<string, string>;
  /** Data address of a picture inside. */
  picture(path: string): string | undefined;
}

/** The target of a part's reference. */
export function resolvePath(from: string, target: string): string {
  if (target.startsWith('/')) return target.slice(1);
  const parts = from.split('/').slice(0, -1);
  for (const step of target.split('/')) {
    if (step === '..') parts.pop();
    else parts.push(step);
  }
  return parts.join('/');
}

export type Files = Record<string, Uint8Array>;

export function unpack(bytes: Uint8Array, isWanted: (name: string) => boolean = () => true): Promise<Files> {
  let size = 0;
  return new Promise((done, fail) => {
    const filter = ({ name, originalSize }: UnzipFileInfo) => {
      if (!isWanted(name)) return false;
      size += originalSize;
      if (size > MOST_BYTES) throw new UnreadableDocument('tooSlow', 'The file holds too much');
      return true;
    };
    unzip(bytes, { filter }, (error, result) => (error ? fail(error) : done(result)));
  });
}

/** Where the references of a part stand. */
export const relationsPath = (path: string) => path.replace(/([^/]*)$/, '_rels/$1.rels');

async function scaleDown(file: Uint8Array): Promise<Uint8Array> {
  const { createCanvas, loadImage } = await import('@napi-rs/canvas');
  const image = await loadImage(file);
  const scale = Math.min(1, LONGEST_SIDE / Math.max(image.width, image.height));
  const canvas = createCanvas(Math.ceil(image.width * scale), Math.ceil(image.height * scale));
  canvas.getContext('2d').drawImage(image, 0, 0, canvas.width, canvas.height);
  return canvas.encode('webp');
}

export async function openPackage(bytes: Uint8Array): Promise<OfficePackage> {
  const files = await unpack(bytes, (name) => /\.(xml|rels|png|jpe?g|gif|svg|webp)$/i.test(name));
  const scaled = new Set<string>();
  for (const [path, file] of Object.entries(files)) {
    if (!/\.(png|jpe?g|webp)$/i.test(path) || file.length <= LARGEST_PICTURE_BYTES) continue;
    const smaller = await scaleDown(file).catch(() => undefined);
    if (!smaller) continue;
    files[path] = smaller;
    scaled.add(path);
  }
  const part = (path: string) => {
    const file = files[path];
    return file && parseXml(new TextDecoder().decode(file));
  };
  return {
    part,
    relations(path) {
      const list = part(relationsPath(path))?.children.at(-1)?.children ?? [];
      return Object.fromEntries(
        list.map(({ attributes }) => [attributes.Id, resolvePath(path, attributes.Target ?? '')]),
      );
    },
    picture(path) {
      const type = PICTURE_TYPES[scaled.has(path) ? 'webp' : path.split('.').pop()!.toLowerCase()];
      const file = files[path];
      return type && file && `data:${type};base64,${Buffer.from(file).toString('base64')}`;
    },
  };
}
