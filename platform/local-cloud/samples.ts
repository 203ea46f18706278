/*
 * Finds the folder static/platform by walking up from this module's own location and remembers it,
 * so that later sample paths need no new search. If no folder up to the root has it, `samplePath`
 * throws.
 */
import { existsSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

/** Files that ship with the platform, wherever this code runs from. */
function findSamples(): string {
  let folder = dirname(fileURLToPath(import.meta.url));
  while (!existsSync(join(folder, 'static', 'platform'))) {
    const above = dirname(folder);
    if (above === folder) throw new Error('The folder static/platform is missing');
    folder = above;
  }
  return join(folder, 'static', 'platform');
}

let samples: string | undefined;
export const samplePath = (name: string) => join((samples ??= findSamples()), name);
export const SAMPLE_PREFIX = '/local/sample/';
/**
 * Takes a plain name with one extension: slashes are refused, and so is `a.b.pdf`.
 */
export const isSampleName = (name: string) => /^[\w-]+\.\w+$/.test(name);
