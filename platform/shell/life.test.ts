/*
 * Runs a small client as a process of its own with a real headless browser, kills one of the two
 * and checks that the other ends as well. The client and its page script are bundled once into a
 * temporary folder, which is also the data folder. Its path stands in the browser's command line,
 * and by that the process list shows which browsers belong to this test.
 */
import { execFileSync, spawn, type ChildProcess } from 'node:child_process';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build } from 'esbuild';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { until } from '../../tests/support/until';
import { bundleForPage } from '../../tests/support/pages';

let folder: string;

/** A client of two windows that tells when it stands and when its browser has ended. */
const PROGRAM = `
  import { createShell, findChromium } from './platform/shell';
  const folder = process.argv[2];
  const shell = await createShell({
    dataFolder: folder, pagesFolder: folder, pageScript: folder + '/shell-page.js',
    chromium: findChromium(), headless: true, disableGpu: false,
    handlers: { onMessage() {}, onRequest() {} },
    policy: { mayMessage: () => true, readableFolders: () => [], contentPolicy: () => '' },
  });
  shell.on('ended', () => console.log('ended'));
  await shell.openWindow({ title: '', page: 'page.html' });
  await shell.openWindow({ title: '', page: 'page.html', hiddenPage: true });
  console.log('open');
`;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'shell-life-'));
  await writeFile(join(folder, 'page.html'), '<!doctype html>');
  await writeFile(
    join(folder, 'shell-page.js'),
    await bundleForPage('platform/shell/page/script.ts', 'shellScript'),
  );
  // The program awaits at its top level, which needs an ES module. Its imports resolve from the
  // working directory, so the tests have to run where platform/shell can be found.
  await build({
    stdin: { contents: PROGRAM, resolveDir: '.', loader: 'ts' },
    bundle: true,
    platform: 'node',
    format: 'esm',
    outfile: join(folder, 'program.mjs'),
    logLevel: 'error',
  });
});
afterAll(() => rm(folder, { recursive: true, force: true, maxRetries: 5 }));

const browserProcesses = () =>
  execFileSync('ps', ['-eo', 'pid,args'], { encoding: 'utf8' })
    .split('\n')
    .filter((line) => line.includes(`--user-data-dir=${folder}`));

async function startProgram(): Promise<{ program: ChildProcess; said(text: string): Promise<unknown> }> {
  const program = spawn(process.execPath, [join(folder, 'program.mjs'), folder], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  let output = '';
  program.stdout.on('data', (piece) => (output += piece));
  // Searches all output since the start, so a text printed before the call is found too.
  const said = (text: string) => until(() => output.includes(text));
  await said('open');
  return { program, said };
}

test('no browser outlives the main process, and the next start finds its profile free', async () => {
  const { program } = await startProgram();
  expect(browserProcesses().length).toBeGreaterThan(0);
  // SIGKILL leaves the program no chance to clean up; the browser has to notice by itself that its
  // command pipes have closed.
  program.kill('SIGKILL');
  // Starts on the same folder at once, while the first browser may still be ending.
  const next = await startProgram();
  next.program.kill('SIGKILL');
  await until(() => browserProcesses().length === 0);
});

test('the end of the browser ends the client', async () => {
  const { program, said } = await startProgram();
  // Registered before the kill, so that the exit cannot be missed.
  const ended = new Promise((done) => program.once('exit', done));
  // The browser itself is the one without a type; its helpers have one.
  const browser = browserProcesses().find((line) => !line.includes('--type='))!;
  // The process number comes first in the line, and parsing stops after it: " 4711 /opt/browser"
  // gives 4711.
  process.kill(Number.parseInt(browser, 10), 'SIGKILL');
  await said('ended');
  // An uncaught error would give another code, and death by a signal null.
  expect(await ended).toBe(0);
  await until(() => browserProcesses().length === 0);
});
