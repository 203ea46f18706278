import { realpathSync } from 'node:fs';
import { isAbsolute, join, relative, sep } from 'node:path';
import { fileURLToPath } from 'node:url';

function isBelow(folder: string, path: string): boolean {
  const way = relative(folder, path);
  return way !== '' && way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way);
}

function realPath(path: string): string | undefined {
  try {
    return realpathSync(path);
  } catch {
    return undefined;
  }
}

/** The real path of a file, links followed, when it lies in one of the folders; else undefined. */
export function fileWithin(folders: string[], path: string): string | undefined {
  const file = realPath(path);
  if (!file) return undefined;
  return folders.map(realPath).some((folder) => folder && isBelow(folder, file)) ? file : undefined;
}

/** "file:///…" → path; undefined for anything else. */
export function pathOfFileAddress(address: string): string | undefined {
  try {
    return /^file:/i.test(address) ? fileURLToPath(address.replace(/^file:\/*/i, 'file:///')) : undefined;
  } catch {
    return undefined;
  }
}

const APP_HOST = 'app.localhost';

/** The file behind an address of the client's own pages: a local one that they show, or a built one. */
export function pathOfAppAddress(address: string, pagesFolder: string): string | undefined {
  if (!URL.canParse(address)) return undefined;
  const { hostname, pathname, searchParams } = new URL(address);
  if (hostname !== APP_HOST) return undefined;
  const shown = searchParams.get('path');
  if (shown !== null) return pathOfFileAddress(shown) ?? shown;
  return join(pagesFolder, decodeURIComponent(pathname));
}
