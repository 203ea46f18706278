import { rmSync } from 'node:fs';
import { dirname } from 'node:path';
import { pathToFileURL } from 'node:url';
import { newerProgram } from './installed-versions';

/** Runs the newest installed update instead of this version. False when there is none or it can't be loaded. */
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
