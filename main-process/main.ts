/*
 * Runs the client from start to exit. It hands over at once to a newer program or to an instance
 * that already runs; otherwise it starts its own platform if none is given and repeats runClient
 * until that reports 'quit' or a newer program is found. One abort signal, shared by the process
 * signals and a failed platform, ends the run. The platform is closed and the instance released
 * before a newer program may start.
 */
import { mkdirSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { join } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { claimInstance, createShell, findChromium } from '@platform/shell';
import type { Outcome } from './core';
import { clientFolders } from './files/folders';
import { deleteOldLogs } from './logs/log-archive';
import { createLogger } from './logs/logger';
import { OPERATOR, readArguments } from './start/arguments';
import { startOwnPlatform, type OwnPlatform } from './start/own-platform';
import { runClient } from './start/run-client';
import { markReady, newerProgram } from './updates/installed-versions';
import { runNewer } from './updates/run-newer';

/** Folder of the built program and its pages; `static` is its sibling. */
const buildFolder = fileURLToPath(new URL('.', import.meta.url));
const programFolder = join(buildFolder, '..');

/** Shortest run that is restarted after a browser crash, to avoid an endless crash loop. */
const SHORTEST_RUN_MS = 15_000;

const hasDisplay = () =>
  process.platform !== 'linux' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);

async function openPlatform(dataFolder: string): Promise<OwnPlatform> {
  // The browser, which takes longest, starts before the platform's thread.
  await nextTurn();
  // Port 0 lets the system choose a free one, so the address has to be taken from the origin of
  // the result.
  return startOwnPlatform(join(buildFolder, 'platform-thread.js'), {
    port: 0,
    dataFolder,
    documentReader: join(buildFolder, 'document-reader.js'),
    viewerPage: join(buildFolder, 'viewer'),
  });
}

async function main(): Promise<void> {
  const given = readArguments(process.argv.slice(2));
  const folders = clientFolders(given.dataFolder);
  // The mode keeps a newly created folder to its owner; one that exists already is left as it is.
  mkdirSync(folders.data, { recursive: true, mode: 0o700 });
  if (await runNewer(folders.data)) return;
  const instance = await claimInstance(folders.data, process.argv.slice(2), console.log);
  if (!instance.first) {
    console.log('The client is already running; it takes over.');
    markReady(programFolder);
    return;
  }

  const stop = new AbortController();
  // A listener replaces the default end of the process, so the run can stop by itself and the
  // cleanup below is still reached.
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => stop.abort());
  const print = createLogger(folders.logs);
  deleteOldLogs(folders.logs).catch((error) => print('warn', error));
  // Log uncaught exceptions and go on: one failed operation must not end a class.
  process.on('uncaughtException', (error) => print('error', error));

  let platform: Promise<OwnPlatform> | undefined;
  let outcome: Outcome | undefined;
  let failure: unknown;
  try {
    const chromium = findChromium(given.chromium);
    if (!given.platform) platform = openPlatform(join(folders.data, 'platform'));
    // Catches a platform that fails to open as well as one that fails later to become ready. The
    // abort ends the run, the catch below drops an error that this causes, and the stored failure
    // is thrown after the cleanup.
    platform
      ?.then(({ ready }) => ready)
      .catch((error) => {
        failure = error;
        stop.abort();
      });
    const isHeadless = given.headless || !hasDisplay();
    if (isHeadless && !given.headless)
      console.log('There is no display: the client runs without visible windows.');

    const server = given.platform === OPERATOR ? undefined : given.platform;
    let { deepLink } = given;
    let begin: number;
    do {
      begin = performance.now();
      outcome = await runClient({
        createShell,
        folders,
        programFolder,
        pagesFolder: join(buildFolder, 'pages'),
        pageScript: join(buildFolder, 'shell-page.js'),
        platform: platform?.then(({ origin }) => origin) ?? Promise.resolve(server),
        chromium,
        isHeadless,
        debugPort: given.debugPort,
        switches: given.switches,
        deepLink,
        isAfterCrash: outcome === 'crashed',
        print,
        instance,
        stop: stop.signal,
        onDevTools: (address) => console.log(`DevTools: ${address}`),
        onReady() {
          console.log('Ready');
          markReady(programFolder);
        },
      });
      // The link belongs to the first run; a restart must not open it again.
      deepLink = undefined;
      // A crash after 14 seconds ends the program with an error; after one at 16 seconds the loop
      // may go round again.
      if (outcome === 'crashed' && performance.now() - begin < SHORTEST_RUN_MS) {
        throw new Error('The browser crashed soon after its start');
      }
    } while (outcome !== 'quit' && !newerProgram(folders.data));
  } catch (error) {
    // Ctrl+C ends the browser too, even one that has only begun.
    if (!stop.signal.aborted) throw error;
  } finally {
    // A platform that never opened has nothing to close; its rejection is swallowed here so that
    // the instance is still released.
    await platform?.then(
      (opened) => opened.close(),
      () => undefined,
    );
    await instance.release();
  }
  if (failure) throw failure;
  // Also a run that its user has ended before it was ready.
  markReady(programFolder);
  // A loop that ended without 'quit' found a newer program, which can start now that the instance
  // is released.
  if (outcome !== 'quit') await runNewer(folders.data);
}

// Ignore EPIPE: the terminal may be closed before the client.
for (const stream of [process.stdout, process.stderr]) stream.on('error', () => undefined);

try {
  await main();
  process.exit(0);
} catch (error) {
  console.error(error instanceof Error ? error.message : error);
  process.exit(1);
}
