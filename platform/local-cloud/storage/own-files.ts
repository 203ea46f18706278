import { join } from 'node:path';
import type { CloudServices } from '../contract';
import { isSampleName, SAMPLE_PREFIX, samplePath } from '../samples';
import { keyOf, openObjects } from './objects';

const STORAGE_PREFIX = '/local/storage/';

/** Finds the files that this server has, the demo's own and those of its storage, by their addresses. */
export function findOwnFiles({ dataFolder, origin }: Pick<CloudServices, 'dataFolder' | 'origin'>) {
  const objects = openObjects(join(dataFolder, 'storage'));

  return function pathOf(url: string): string | undefined {
    if (!url.startsWith(`${origin()}/`)) return undefined;
    const { pathname } = new URL(url);
    const name = pathname.slice(SAMPLE_PREFIX.length);
    if (pathname.startsWith(SAMPLE_PREFIX)) return isSampleName(name) ? samplePath(name) : undefined;
    const key = pathname.startsWith(STORAGE_PREFIX) ? keyOf(pathname, STORAGE_PREFIX) : undefined;
    return key && objects.path(key);
  };
}
