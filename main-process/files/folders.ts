import { homedir } from 'node:os';
import { join } from 'node:path';

export interface ClientFolders {
  /** Settings file, browser profile, instance lock. */
  data: string;
  /** Virtual backgrounds; each account has a folder inside. */
  backgrounds: string;
  /** Pictures that wait in the message composer of a live. */
  composerImages: string;
  logs: string;
  engineLogs: string;
}

interface System {
  platform: NodeJS.Platform;
  home: string;
  variables: NodeJS.ProcessEnv;
}

const thisSystem = (): System => ({ platform: process.platform, home: homedir(), variables: process.env });

/** With a data folder of its own a client keeps everything in there. */
export function clientFolders(dataFolder?: string, system = thisSystem()): ClientFolders {
  const { platform, home, variables } = system;
  if (!dataFolder && platform === 'darwin') {
    const library = join(home, 'Library');
    return {
      data: join(library, 'Application Support', 'Velmora'),
      backgrounds: join(library, 'virtual'),
      composerImages: join(library, 'imgDataTemp'),
      logs: join(library, 'Logs', 'Velmora'),
      engineLogs: join(home, 'Documents', 'log'),
    };
  }
  const isWindows = platform === 'win32';
  const applications = isWindows
    ? variables.APPDATA || join(home, 'AppData', 'Roaming')
    : variables.XDG_CONFIG_HOME || join(home, '.config');
  const data = dataFolder ?? join(applications, 'Velmora');
  const hasSharedEngineLogs = isWindows && !dataFolder;
  return {
    data,
    backgrounds: join(data, 'virtual'),
    composerImages: join(data, 'imgDataTemp'),
    logs: join(data, 'logs'),
    engineLogs: hasSharedEngineLogs
      ? join(applications, 'liteav', 'log', 'Brinvo助手')
      : join(data, 'engineLogs'),
  };
}

/** Static files are sorted by their ending. */
const STATIC_FOLDERS: Record<string, string> = { png: 'icons', jpeg: 'img' };

export function staticFilePath(programFolder: string, name: string, kind?: 'platformStatic'): string {
  if (kind === 'platformStatic') return join(programFolder, name);
  const ending = name.slice(name.lastIndexOf('.') + 1).toLowerCase();
  return join(programFolder, 'static', STATIC_FOLDERS[ending] ?? 'file', name);
}
