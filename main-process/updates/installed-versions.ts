import { existsSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { mkdir, readFile, rename, rm, symlink, writeFile } from 'node:fs/promises';
import { dirname, isAbsolute, join, relative, resolve, sep } from 'node:path';
import { fileURLToPath } from 'node:url';
import { CLIENT_VERSION } from '@common/pages';
import { compareVersions } from './versions';

/** Updates are installed into the data folder, because the program's own folder may be read-only. */
const versionsFolder = (dataFolder: string) => join(dataFolder, 'versions');
const PROGRAM = join('dist', 'main.js');

/** In a version's folder from its start until it is ready. */
const BEGUN = 'begun';
/** The mark's content once the user knows that this version doesn't start. */
const TOLD = 'told';

const isRunning = (folder: string) => fileURLToPath(import.meta.url).startsWith(folder + sep);

/** Newest first. */
function newerVersions(dataFolder: string): string[] {
  const folder = versionsFolder(dataFolder);
  return (existsSync(folder) ? readdirSync(folder) : [])
    .filter((name) => /^\d+\.\d+\.\d+$/.test(name) && compareVersions(name, CLIENT_VERSION) > 0)
    .sort((one, other) => compareVersions(other, one));
}

/** Called before a version is run; `markReady` takes the mark away. */
export const markBegun = (versionFolder: string): void => writeFileSync(join(versionFolder, BEGUN), '');
export const markReady = (versionFolder: string): void => rmSync(join(versionFolder, BEGUN), { force: true });

/** A newer version that has begun and never became ready; each is told of once. */
export function takeFailedVersion(dataFolder: string): string | undefined {
  const markOf = (version: string) => join(versionsFolder(dataFolder), version, BEGUN);
  const failed = newerVersions(dataFolder).find(
    (version) => existsSync(markOf(version)) && readFileSync(markOf(version), 'utf8') !== TOLD,
  );
  if (failed) writeFileSync(markOf(failed), TOLD);
  return failed;
}

/**
 * The program of the newest installed version, when it is newer than this one. A version that has failed before
 * is passed over: it would lock its user out at every start.
 */
export function newerProgram(dataFolder: string): string | undefined {
  const folder = versionsFolder(dataFolder);
  const newest = newerVersions(dataFolder).find((version) => !existsSync(join(folder, version, BEGUN)));
  return newest && !isRunning(join(folder, newest)) ? join(folder, newest, PROGRAM) : undefined;
}

function insideFolder(folder: string, name: string): string {
  const path = resolve(folder, name);
  const below = relative(folder, path);
  if (!below || below.startsWith('..') || isAbsolute(below))
    throw new Error(`The package would write ${name}`);
  return path;
}

async function unpack(archive: string, folder: string, programFolder: string): Promise<void> {
  // Loaded here, since it would slow every start down.
  const [{ unzip }, content] = await Promise.all([import('fflate'), readFile(archive)]);
  const files = await new Promise<Record<string, Uint8Array>>((done, fail) =>
    unzip(content, (error, unpacked) => (error ? fail(error) : done(unpacked))),
  );
  for (const [name, data] of Object.entries(files)) {
    if (name.endsWith('/')) continue;
    const path = insideFolder(folder, name);
    await mkdir(dirname(path), { recursive: true });
    await writeFile(path, data);
  }
  if (!existsSync(join(folder, PROGRAM))) throw new Error('The package holds no program');
  // A release without `node_modules` uses those of this version.
  const packages = join(folder, 'node_modules');
  if (!existsSync(packages)) await symlink(join(programFolder, 'node_modules'), packages, 'junction');
}

/** Unpacks into a temporary folder, which is renamed when it is complete. */
export async function installPackage(
  dataFolder: string,
  version: string,
  archive: string,
  programFolder: string,
): Promise<void> {
  const folder = versionsFolder(dataFolder);
  const unfinished = join(folder, `${version}.part`);
  await rm(unfinished, { recursive: true, force: true });
  try {
    await unpack(archive, unfinished, programFolder);
    await rm(join(folder, version), { recursive: true, force: true });
    await rename(unfinished, join(folder, version));
  } catch (error) {
    await rm(unfinished, { recursive: true, force: true });
    throw error;
  }
}
