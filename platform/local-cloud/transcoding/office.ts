import { spawn } from 'node:child_process';
import { existsSync, rmSync } from 'node:fs';
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { pathToFileURL } from 'node:url';
import type { DocumentFormat } from './content';

/** A conversion takes seconds, on a busy machine minutes; what hangs for good is ended. */
const LONGEST_WORK_MS = 10 * 60_000;
const SETUP_CHECK_MS = 500;

/** Nothing listens there: who is sent there for a page of the network gets none. */
const DEAD_PORT = 1;
const settingOf = (path: string, name: string, value: string | boolean | number) =>
  `<item oor:path="/org.openoffice.${path}"><prop oor:name="${name}" oor:op="fuse"><value>${value}</value></prop></item>`;

/** What a document only names could be any files of this machine, or pages of any network. */
const SETTINGS = `<?xml version="1.0" encoding="UTF-8"?>
<oor:items xmlns:oor="http://openoffice.org/2001/registry">${[
  settingOf('Office.Common/Security/Scripting', 'BlockUntrustedRefererLinks', true),
  // 2: the proxy is the one that is named here. Web pages load style sheets and backgrounds in spite of the first setting.
  settingOf('Inet/Settings', 'ooInetProxyType', 2),
  settingOf('Inet/Settings', 'ooInetNoProxy', ''),
  ...['HTTP', 'HTTPS', 'FTP'].flatMap((kind) => [
    settingOf('Inet/Settings', `ooInet${kind}ProxyName`, '127.0.0.1'),
    settingOf('Inet/Settings', `ooInet${kind}ProxyPort`, DEAD_PORT),
  ]),
].join('')}</oor:items>`;

const PROGRAMS = [
  ...(process.env.PATH ?? '').split(delimiter).map((folder) => join(folder, 'soffice')),
  '/Applications/LibreOffice.app/Contents/MacOS/soffice',
  join(process.env.ProgramFiles ?? '', 'LibreOffice', 'program', 'soffice.exe'),
];

function isSetUpRunning(): boolean {
  const id = Number(process.env.OFFICE_SETUP);
  try {
    return id > 0 && process.kill(id, 0);
  } catch {
    return false;
  }
}

/** The first start installs LibreOffice while people already work. */
export async function officeSetUp(): Promise<void> {
  const limit = Date.now() + LONGEST_WORK_MS;
  while (isSetUpRunning() && Date.now() < limit) await wait(SETUP_CHECK_MS);
}

/** The machine's LibreOffice. */
export const findOffice = (): string | undefined => PROGRAMS.find((path) => existsSync(path));

/** A running LibreOffice, and where its files are. */
export interface OfficeRun {
  processId: number;
  folder: string;
}

function kill(processId: number): void {
  try {
    // The program starts others: their whole group ends.
    process.kill(process.platform === 'win32' ? processId : -processId, 'SIGKILL');
  } catch {
    // It has ended by itself.
  }
}

/** Ends what a reader that was stopped has left behind. */
export function endOffice({ processId, folder }: OfficeRun): void {
  kill(processId);
  try {
    rmSync(folder, { recursive: true, force: true, maxRetries: 3 });
  } catch {
    // The system deletes temporary files later.
  }
}

/** Whoever may stop this thread hears what runs beside it, and when it has ended. */
let tell = (_run?: OfficeRun): void => {};
export const onOffice = (listener: typeof tell): void => void (tell = listener);

function run(program: string, args: string[], folder: string): Promise<void> {
  const child = spawn(program, args, { stdio: 'ignore', detached: process.platform !== 'win32' });
  if (child.pid) tell({ processId: child.pid, folder });
  const timer = setTimeout(() => child.pid && kill(child.pid), LONGEST_WORK_MS);
  return new Promise<void>((done, fail) => {
    child.on('error', fail);
    child.on('exit', (code) => (code === 0 ? done() : fail(new Error(`LibreOffice ended with ${code}`))));
  }).finally(() => {
    clearTimeout(timer);
    tell();
  });
}

/** The document in another format; nothing when LibreOffice can't open it. */
export async function convertOffice(
  program: string,
  format: DocumentFormat | 'odp',
  bytes: Uint8Array,
  target = 'pdf',
): Promise<Uint8Array | undefined> {
  const folder = await mkdtemp(join(tmpdir(), 'office-'));
  try {
    const source = join(folder, `document.${format === 'text' ? 'doc' : format}`);
    await writeFile(source, bytes);
    // Own profile: with the user's one, a running LibreOffice would take the job over.
    const profile = join(folder, 'profile');
    await mkdir(join(profile, 'user'), { recursive: true });
    await writeFile(join(profile, 'user', 'registrymodifications.xcu'), SETTINGS);
    const place = `-env:UserInstallation=${pathToFileURL(profile)}`;
    await run(program, [place, '--headless', '--convert-to', target, '--outdir', folder, source], folder);
    return new Uint8Array(await readFile(join(folder, `document.${target}`)));
  } catch {
    return undefined;
  } finally {
    await rm(folder, { recursive: true, force: true, maxRetries: 3 });
  }
}
