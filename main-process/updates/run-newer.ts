import { rmSync } from 'node:fs';
import { dirname } from 'node:path';
import { pathToFileURL } from 'node:url';
import { newerProgram } from './installed-versions';

/** Runs an installed newer version to its end, in this one's place. False when there is none that could run. */
export async function runNewer(dataFolder: string): Promise<boolean> {
  const program = newerProgram(dataFolder);
  if (!program) return false;
  try {
    await import(pathToFileURL(program).href);
    return true;
  } catch (error) {
    console.error('The installed update cannot be loaded and is removed:', error);
    rmSync(dirname(dirname(program)), { recursive: true, force: true });
    return false;
  }
}
