import { dirname } from 'node:path';
import { pathToFileURL } from 'node:url';
import { markBegun, newerProgram } from './installed-versions';

/** Runs the newest installed update instead of this version. False when there is none or it can't be loaded. */
export async function runNewer(dataFolder: string): Promise<boolean> {
  const program = newerProgram(dataFolder);
  if (!program) return false;
  try {
    markBegun(dirname(dirname(program)));
    await import(pathToFileURL(program).href);
    return true;
  } catch (error) {
    console.error('The installed update cannot be loaded:', error);
    return false;
  }
}
