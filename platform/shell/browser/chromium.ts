/*
 * Finds the browser's program file by checking which paths exist, without starting anything. A
 * named path is binding: if it is absent the search fails instead of falling back to the usual
 * places of the platform.
 */
import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';

const LINUX_NAMES = [
  'chromium',
  'google-chrome',
  'google-chrome-stable',
  'chromium-browser',
  'microsoft-edge',
  'microsoft-edge-stable',
];

const MAC_PROGRAMS = ['Google Chrome', 'Microsoft Edge', 'Chromium'];
const WINDOWS_PROGRAMS = [
  ['Google', 'Chrome', 'Application', 'chrome.exe'],
  ['Microsoft', 'Edge', 'Application', 'msedge.exe'],
  ['Chromium', 'Application', 'chrome.exe'],
];

function candidates(): string[] {
  const { env } = process;
  if (process.platform === 'darwin') {
    return ['', env.HOME ?? ''].flatMap((home) =>
      MAC_PROGRAMS.map((name) => `${home}/Applications/${name}.app/Contents/MacOS/${name}`),
    );
  }
  if (process.platform === 'win32') {
    // Variables that are not set are dropped, as join throws on undefined.
    const roots = [env.PROGRAMFILES, env['PROGRAMFILES(X86)'], env.LOCALAPPDATA].filter((root) => root);
    return WINDOWS_PROGRAMS.flatMap((parts) => roots.map((root) => join(root!, ...parts)));
  }
  // An empty entry would make join return a bare name, which is looked up in the working
  // directory.
  const folders = (env.PATH ?? '').split(delimiter).filter((folder) => folder);
  // The name counts before the folder: chromium in the last folder of PATH wins over google-chrome
  // in the first.
  return LINUX_NAMES.flatMap((name) => folders.map((folder) => join(folder, name)));
}

/** The machine's browser: the named one (a setting, or `CHROMIUM`), else the first in its usual places. */
export function findChromium(named = process.env.CHROMIUM): string {
  if (named) {
    if (!existsSync(named)) throw new Error(`The browser named in the settings is not there: ${named}`);
    return named;
  }
  const found = candidates().find((path) => existsSync(path));
  if (!found)
    throw new Error('No Chromium, Chrome or Edge on this machine: install one, or name it in CHROMIUM');
  return found;
}
