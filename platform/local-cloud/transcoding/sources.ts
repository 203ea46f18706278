/*
 * Tells the demo's samples by their address, and reads other documents' bytes from the server's
 * own files by way of `findOwnFiles`.
 */
import { readFile } from 'node:fs/promises';
import type { CloudServices } from '../contract';
import { SAMPLE_PREFIX } from '../samples';
import { findOwnFiles } from '../storage/own-files';
import type { Material } from '../world/model';
import { UnreadableDocument } from './problems';

/** A document of the demo's own. */
export const isSample = ({ url }: Material) => url.includes(SAMPLE_PREFIX);

/** Reads the documents that this server has. */
export function openSources(services: Pick<CloudServices, 'dataFolder' | 'origin'>) {
  const pathOf = findOwnFiles(services);

  return async function read({ url }: Material): Promise<Uint8Array> {
    const path = pathOf(url);
    // Only an address without a path ends as `UnreadableDocument`; errors of `readFile` reach the
    // caller unchanged.
    if (!path) throw new UnreadableDocument('unknown', 'the file is not in this storage');
    return new Uint8Array(await readFile(path));
  };
}
