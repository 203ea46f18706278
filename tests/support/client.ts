import { spawn, type ChildProcess } from 'node:child_process';
import { createInterface } from 'node:readline';
import { fileURLToPath } from 'node:url';
import { chromium, type Page } from 'playwright-core';
import type { PageName } from '@common/pages';
import { until } from './until';

const program = fileURLToPath(new URL(`../../${process.env.DIST || 'dist'}/main.js`, import.meta.url));

export interface StartedClient {
  process: ChildProcess;
  /** The first line, printed already or to come, that begins with this text. */
  line(start: string): Promise<string>;
  /** Exit code; null when it was killed. */
  ended: Promise<number | null>;
}

/** The built client in a process of its own, without windows on the screen. */
export const startClient = (dataFolder: string, ...more: string[]): StartedClient =>
  startProgram(program, `--data-dir=${dataFolder}`, '--headless', ...more);

/** Any program of Node whose output tells how far it is. */
export function startProgram(path: string, ...args: string[]): StartedClient {
  const child = spawn(process.execPath, [path, ...args], { stdio: ['ignore', 'pipe', 'pipe'] });
  const lines: string[] = [];
  const waiting = new Set<() => void>();
  let complaints = '';
  child.stderr.on('data', (text) => (complaints += text));
  createInterface(child.stdout).on('line', (line) => {
    lines.push(line);
    waiting.forEach((look) => look());
  });
  const ended = new Promise<number | null>((resolve) => child.on('exit', resolve));

  return {
    process: child,
    ended,
    line: (start) =>
      new Promise((resolve, reject) => {
        const look = () => {
          const found = lines.find((line) => line.startsWith(start));
          if (found === undefined) return;
          waiting.delete(look);
          resolve(found);
        };
        waiting.add(look);
        look();
        void ended.then(() => reject(new Error(`The client ended without "${start}":\n${complaints}`)));
      }),
  };
}

const DEVTOOLS = 'DevTools: ';

/** The page of an open window; the client must have been started with `--debug-port=0`. */
export const pageOf = async (client: StartedClient, name: PageName): Promise<Page> =>
  pageAt((await client.line(DEVTOOLS)).slice(DEVTOOLS.length), name);

/** The same by the client's DevTools address. */
export async function pageAt(devTools: string, name: PageName): Promise<Page> {
  const browser = await chromium.connectOverCDP(devTools);
  return until(() => {
    const pages = browser.contexts().flatMap((context) => context.pages());
    return pages.find((open) => open.url().endsWith(`/${name}.html`));
  });
}
