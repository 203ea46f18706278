import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { CloudServices } from '../contract';
import { isSampleName, SAMPLE_PREFIX, samplePath } from '../samples';
import { keyOf, openObjects } from '../storage/objects';
import type { Material } from '../world/model';
import { UnreadableDocument } from './problems';

const STORAGE_PREFIX = '/local/storage/';

/** A document of the demo's own. */
export const isSample = ({ url }: Material) => url.includes(SAMPLE_PREFIX);

/** Reads the documents that this server has: the demo's own, and those of its storage. */
export function openSources({ dataFolder, origin }: Pick<CloudServices, 'dataFolder' | 'origin'>) {
  const objects = openObjects(join(dataFolder, 'storage'));

  function pathOf({ url }: Material): string | undefined {
    if (!url.startsWith(`${origin()}/`)) return undefined;
    const { pathname } = new URL(url);
    const name = pathname.slice(SAMPLE_PREFIX.length);
    if (pathname.startsWith(SAMPLE_PREFIX)) return isSampleName(name) ? samplePath(name) : undefined;
    const key = pathname.startsWith(STORAGE_PREFIX) ? keyOf(pathname, STORAGE_PREFIX) : undefined;
    return key && objects.path(key);
  }

  return async function read(material: Material): Promise<Uint8Array> {
    const path = pathOf(material);
    if (!path) throw new UnreadableDocument('unknown', 'the file is not in this storage');
    return new Uint8Array(await readFile(path));
  };
}
