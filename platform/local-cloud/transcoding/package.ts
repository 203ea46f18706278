import { unzip } from 'fflate';
import { parseXml, type Element } from './xml';

const PICTURE_TYPES: Record<string, string> = {
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  gif: 'image/gif',
  svg: 'image/svg+xml',
  webp: 'image/webp',
};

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

export async function openPackage(bytes: Uint8Array): Promise<OfficePackage> {
  const files = await new Promise<Record<string, Uint8Array>>((done, fail) => {
    const filter = ({ name }: { name: string }) => /\.(xml|rels|png|jpe?g|gif|svg|webp)$/i.test(name);
    unzip(bytes, { filter }, (error, result) => (error ? fail(error) : done(result)));
  });
  const part = (path: string) => {
    const file = files[path];
    return file && parseXml(new TextDecoder().decode(file));
  };
  return {
    part,
    relations(path) {
      const folder = path.slice(0, path.lastIndexOf('/') + 1);
      const list = part(`${folder}_rels/${path.slice(folder.length)}.rels`)?.children.at(-1)?.children ?? [];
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
