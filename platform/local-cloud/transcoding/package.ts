import { unzip, type UnzipFileInfo } from 'fflate';
import { parseXml, type Element } from './xml';

const PICTURE_TYPES: Record<string, string> = {
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  gif: 'image/gif',
  svg: 'image/svg+xml',
  webp: 'image/webp',
};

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

function resolve(from: string, target: string): string {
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
      if (size > MOST_BYTES) throw new Error('The file holds too much');
      return true;
    };
    unzip(bytes, { filter }, (error, result) => (error ? fail(error) : done(result)));
  });
}

/** Where the references of a part stand. */
export const relationsPath = (path: string) => path.replace(/([^/]*)$/, '_rels/$1.rels');

export async function openPackage(bytes: Uint8Array): Promise<OfficePackage> {
  const files = await unpack(bytes, (name) => /\.(xml|rels|png|jpe?g|gif|svg|webp)$/i.test(name));
  const part = (path: string) => {
    const file = files[path];
    return file && parseXml(new TextDecoder().decode(file));
  };
  return {
    part,
    relations(path) {
      const list = part(relationsPath(path))?.children.at(-1)?.children ?? [];
      return Object.fromEntries(
        list.map(({ attributes }) => [attributes.Id, resolve(path, attributes.Target ?? '')]),
      );
    },
    picture(path) {
      const type = PICTURE_TYPES[path.split('.').pop()!.toLowerCase()];
      const file = files[path];
      return type && file && `data:${type};base64,${Buffer.from(file).toString('base64')}`;
    },
  };
}
