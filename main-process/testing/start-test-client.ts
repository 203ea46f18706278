/*
 * Builds a temporary program folder with empty pages, a config and settings, then runs the real
 * runClient on a FakeShell. Startup is driven up to the entrance's first picture before the handle
 * is returned, and the handle reaches the client as its pages or another start would. A test must
 * call stop() to end the run and remove the folder.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { vi } from 'vitest';
import { PAGE_NAMES } from '@common/pages';
import type { Outcome } from '../core';
import { clientFolders } from '../files/folders';
import { runClient } from '../start/run-client';
import { FakeShell } from './fake-shell';

export interface TestClient {
  shell: FakeShell;
  folder: string;
  logged: string[];
  /** Arguments that another start in the same data folder hands over. */
  startAgain(...given: string[]): void;
  setting(key: string): unknown;
  set(record: Record<string, unknown>): void;
  outcome: Promise<Outcome>;
  stop(): Promise<void>;
}

/** The whole main process over a shell in memory, in a program folder of its own. */
export async function startTestClient(
  options: { deepLink?: string; isAfterCrash?: boolean; config?: object; settings?: object } = {},
): Promise<TestClient> {
  const folder = mkdtempSync(join(tmpdir(), 'velmora-'));
  const pagesFolder = join(folder, 'pages');
  mkdirSync(pagesFolder);
  for (const page of PAGE_NAMES) writeFileSync(join(pagesFolder, `${page}.html`), '');
  mkdirSync(join(folder, 'static', 'file'), { recursive: true });
  writeFileSync(join(folder, 'static', 'file', 'config.json'), JSON.stringify(options.config ?? {}));

  const folders = clientFolders(join(folder, 'data'));
  mkdirSync(folders.data);
  // Written before runClient is called, because that opens the store at once.
  writeFileSync(join(folders.data, 'settings.json'), JSON.stringify(options.settings ?? {}));

  let shell!: FakeShell;
  // Set once the client listens for later starts and cleared again when its run ends; outside that
  // time startAgain does nothing.
  let startAgain: ((given: string[]) => void) | undefined;
  const logged: string[] = [];
  const stopping = new AbortController();
  const outcome = runClient({
    createShell: async (given) => (shell = new FakeShell(given)),
    folders,
    programFolder: folder,
    pagesFolder,
    pageScript: '',
    chromium: '',
    isHeadless: true,
    deepLink: options.deepLink,
    isAfterCrash: options.isAfterCrash,
    print: (level, content) => void logged.push(`${level} ${JSON.stringify(content)}`),
    instance: {
      first: true,
      onSecond: (listener) => void (startAgain = listener),
      release: async () => undefined,
    },
    stop: stopping.signal,
    onDevTools: () => undefined,
    onReady: () => undefined,
  });
  // Nothing paints here, so the test plays the first picture. Until the shell and its entrance
  // exist the callback throws, and waitFor tries again.
  await vi.waitFor(() => shell.window('entrance').emit('ready'));
  // Gives the steps that wait for the picture a turn before the test goes on.
  await new Promise(setImmediate);

  return {
    shell,
    folder,
    logged,
    startAgain: (...given) => startAgain?.(given),
    setting: (key) => (shell.request('entrance', 'storeGet') as Record<string, unknown>)[key],
    // Not awaited: the handler has run on return, but its follow-up work may not have.
    set: (record) => void shell.message('entrance', 'storeSet', record),
    outcome,
    async stop() {
      stopping.abort();
      // The run closes its store last, so the folder must stay until the outcome has settled. A
      // failed run throws here and leaves the folder behind.
      await outcome;
      rmSync(folder, { recursive: true });
    },
  };
}
