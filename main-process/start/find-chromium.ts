/*
 * Settles on one browser executable or throws an ArgumentError. A given name only has to exist;
 * without one, candidate paths are built for the current system and the first existing one is
 * taken.
 */
import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { ArgumentError } from './arguments';

const NAMES = ['chromium', 'google-chrome', 'google-chrome-stable', 'chromium-browser', 'microsoft-edge'];
const MAC_NAMES = ['Google Chrome', 'Chromium', 'Microsoft Edge'];
const WINDOWS_PATHS = ['Google/Chrome/Application/chrome.exe', 'Microsoft/Edge/Application/msedge.exe'];

function usualPlaces(): string[] {
  const {
    PATH = '',
    ProgramFiles = '',
    'ProgramFiles(x86)': oldProgramFiles = '',
    LOCALAPPDATA = '',
  } = process.env;
  if (process.platform === 'darwin')
    return MAC_NAMES.map((name) => `/Applications/${name}.app/Contents/MacOS/${name}`);
  if (process.platform === 'win32') {
    // Unset variables are dropped, since joining an empty root would give a path relative to the
    // working directory.
    const roots = [ProgramFiles, oldProgramFiles, LOCALAPPDATA].filter(Boolean);
    return roots.flatMap((root) => WINDOWS_PATHS.map((path) => join(root, path)));
  }
  // Names outrank folders: with PATH=/a:/b the order is /a/chromium, /b/chromium, then
  // /a/google-chrome, so a chromium late in PATH still comes before Chrome.
  return NAMES.flatMap((name) => PATH.split(delimiter).map((folder) => join(folder, name)));
}

/** The browser that draws the windows: the named one, else the first of the machine. */
export function findChromium(named = process.env.CHROMIUM): string {
  if (named && !existsSync(named)) throw new ArgumentError(`There is no browser at ${named}`);
  const found = named ?? usualPlaces().find((path) => existsSync(path));
  if (!found) {
    throw new ArgumentError(
      'No Chromium, Chrome or Edge was found. Install one, or name it with --chromium=PATH.',
    );
  }
  return found;
}
