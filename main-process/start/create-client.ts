import { join } from 'node:path';
import type { RequestChannel } from '@common/channels';
import type { DesktopShell, ShellHandlers, ShellStartOptions } from '@platform/shell/contract';
import { createPolicy } from '../channels/policy';
import type { Client } from '../client';
import type { Core } from '../core';
import { staticFilePath, type ClientFolders } from '../files/folders';
import type { Print } from '../logs/logger';
import { LocalConfigFile } from '../settings/local-config';
import type { LocalStore } from '../settings/local-store';

export interface ClientOptions {
  createShell(options: ShellStartOptions): Promise<DesktopShell>;
  store: LocalStore;
  folders: ClientFolders;
  programFolder: string;
  pagesFolder: string;
  /** The shell's built script for pages. */
  pageScript: string;
  /** Address of the platform; without it `config.json` names the servers. */
  platform?: Promise<string | undefined>;
  chromium: string;
  isHeadless: boolean;
  debugPort?: number;
  switches?: string[];
  print: Print;
  end: Client['end'];
}

const BROWSER_LANGUAGES = { zh: 'zh-CN', en: 'en-US' } as const;

/** Every page reads its settings before it can show anything, and then the clock. */
const FIRST_REQUESTS: RequestChannel[] = ['storeGet', 'getLocalConfig', 'systemStart'];

/** Starts the shell and connects it with everything that answers pages, which is loaded meanwhile. */
export async function createClient(options: ClientOptions): Promise<Client> {
  const { store, folders, programFolder, pagesFolder, isHeadless, print, end } = options;
  const config = new LocalConfigFile(staticFilePath(programFolder, 'config.json'), print);
  const readableFolders = [folders.backgrounds, folders.composerImages, join(programFolder, 'static')];

  // Filled below: no window sends before the client is complete.
  const hub: Partial<ShellHandlers> = {};
  const started = options.createShell({
    dataFolder: folders.data,
    pagesFolder,
    pageScript: options.pageScript,
    chromium: options.chromium,
    headless: isHeadless,
    language: BROWSER_LANGUAGES[store.getSingleData('language') ?? 'zh'],
    disableGpu: Boolean(store.getSingleData('isDisableGPU')) && process.platform !== 'darwin',
    debugPort: options.debugPort,
    switches: options.switches,
    handlers: {
      onMessage: (...message) => hub.onMessage?.(...message),
      onRequest: (...request) => hub.onRequest?.(...request),
    },
    policy: createPolicy(config, readableFolders),
    firstRequests: FIRST_REQUESTS,
  });
  const [shell, platform, { completeClient }] = await Promise.all([
    started,
    options.platform,
    import('./complete-client'),
  ]);
  config.platform = platform;

  const core: Core = {
    shell,
    store,
    config,
    folders,
    programFolder,
    pagesFolder,
    isHeadless,
    print,
    readableFolders,
    follow: (work: Promise<unknown> | void) => void work?.catch((error) => print('error', error)),
    end,
  };
  return completeClient(core, hub);
}
