/*
 * Sets the client and its shell beside a bare browser: start, further windows, memory, blocking
 * requests, messages and idle processor use. The starts come first, each with a fresh process that
 * ends before the next. Then one shell and one bare browser stay open together for the other
 * figures. Their order matters, since the memory reading, the message to the other page and the
 * idle measurement all build on the windows opened before them.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { startBareBrowser } from '../support/bare-browser';
import { median, type Bench, type BenchRow } from '../support/bench';
import { memoryOf, processorTimeOf } from '../support/process-figures';
import { prepareTestShell } from '../support/shell';

const STARTS = 7;
/** The browser keeps compiled scripts from the second start on, some time after the page stands. */
const FIRST_STARTS = 2;
const FIRST_STARTS_OPEN_MS = 3000;
const WINDOWS = 5;
const AIM = 'within 1.3 times the bare one';
/**
 * Keep it even: the page code takes the sorted time at index CALLS / 2, here 150, and a fraction
 * would find nothing.
 */
const CALLS = 300;
const IDLE_S = 5;

const PAGES = {
  first: '',
  other: `<script>shell.on('ping', (event) => shell.sendTo(event.senderId, 'pong'))</script>`,
};

/**
 * An empty DIST also falls back to dist, because || is used.
 */
const program = fileURLToPath(new URL(`../../${process.env.DIST || 'dist'}/main.js`, import.meta.url));

/** The whole client as its user starts it, Node and the platform inside included, in a folder that it has used. */
async function clientStarts(): Promise<number[]> {
  // One folder serves all nine starts, so that the later ones find what the earlier ones have
  // kept.
  const folder = await mkdtemp(join(tmpdir(), 'start-bench-'));
  const times: number[] = [];
  for (let count = 0; count < FIRST_STARTS + STARTS; count++) {
    const begin = performance.now();
    const client = spawn(process.execPath, [program, `--data-dir=${folder}`, '--headless'], {
      stdio: ['ignore', 'pipe', 'ignore'],
    });
    // Listening begins before the kill; an exit that comes early would otherwise be missed and the
    // wait would never end.
    const ended = once(client, 'exit');
    let line = '';
    // The loop ends at the line Ready or when the output closes. In the second case the variable
    // holds some other last line, or none, and the next check throws.
    for await (line of createInterface(client.stdout)) if (line === 'Ready') break;
    if (line !== 'Ready') throw new Error('The client ended at its start');
    times.push(performance.now() - begin);
    if (count < FIRST_STARTS) await wait(FIRST_STARTS_OPEN_MS);
    client.kill();
    // The next start uses the same folder, so this client must be gone first.
    await ended;
  }
  await rm(folder, { recursive: true });
  return times.slice(FIRST_STARTS);
}

/** Code for a page: median of a call's time in it. */
const timed = (call: string) => `(async () => {
  const times = [];
  for (let count = 0; count < ${CALLS}; count++) {
    const start = performance.now();
    ${call};
    times.push(performance.now() - start);
  }
  return times.sort((a, b) => a - b)[${CALLS / 2}];
})()`;

/** Each figure of the shell stands beside that of a browser window without it. */
const bench: Bench = async () => {
  const rows: BenchRow[] = [];
  function add(what: string, unit: string, own: number, bare: number, aim?: string): void {
    rows.push(
      { what, figure: own, unit, aim },
      { what: '  the same of a bare browser window', figure: bare, unit },
    );
  }

  const clientMs = median(await clientStarts());
  const ownStarts: number[] = [];
  const bareStarts: number[] = [];
  // Bare browser and shell take turns, so that a machine growing slower or faster affects both
  // medians alike.
  for (let count = 0; count < STARTS; count++) {
    const bare = await startBareBrowser();
    bareStarts.push(bare.startMs);
    await bare.close();
    // Preparing the shell happens before the clock starts and isn't part of the figure.
    const start = await prepareTestShell(PAGES);
    const begin = performance.now();
    const client = await start();
    await client.open('first');
    ownStarts.push(performance.now() - begin);
    await client.close();
  }
  const bareMs = median(bareStarts);
  add('start of the client to its usable entrance', 'ms', clientMs, bareMs, AIM);
  add('start of the shell to its first page', 'ms', median(ownStarts), bareMs);

  const bare = await startBareBrowser();
  // The fixed answer 1 serves the blocking requests timed below.
  const client = await (await prepareTestShell(PAGES, { debugPort: 0, onRequest: () => 1 }))();
  try {
    await client.open('first');
    await wait(1000);
    // The baseline is read with the first page already standing, so its memory doesn't count
    // towards the further windows.
    const [ownMemory, bareMemory] = [memoryOf(client.folder), memoryOf(bare.folder)];
    const ownWindows: number[] = [];
    const bareWindows: number[] = [];
    for (let count = 0; count < WINDOWS; count++) {
      bareWindows.push(await bare.openWindow());
      const begin = performance.now();
      await client.open('other');
      ownWindows.push(performance.now() - begin);
    }
    add('a further window', 'ms', median(ownWindows), median(bareWindows), AIM);
    await wait(1000);
    // Growth is spread over the five windows opened since the baseline: 400 MB more make 80 MB
    // each.
    const grown = (folder: string, before: number) => (memoryOf(folder) - before) / WINDOWS;
    add('memory for each open window', 'MB', grown(client.folder, ownMemory), grown(bare.folder, bareMemory));

    add(
      'blocking request',
      'ms',
      await client.run('first', timed(`shell.sendSync('ask', 1)`)),
      await bare.run(timed(`const r = new XMLHttpRequest(); r.open('POST', '/call', false); r.send('1')`)),
      'under 3 ms',
    );
    const pong = (ask: string) => timed(`await new Promise((done) => { ${ask} })`);
    // Listening with once leaves no handler behind, so each answer settles just the call that
    // asked for it.
    const ownTrip = await client.run('first', pong(`shell.once('pong', done); shell.sendTo(2, 'ping')`));
    // Every window answers; answers to an earlier question don't count.
    const bareTrip = await bare.run(
      pong(`others.onmessage = ({ data }) => data === -(count + 1) && done(); others.postMessage(count + 1)`),
    );
    // A round trip holds two messages, hence the halves.
    add('message from page to page', 'ms', ownTrip / 2, bareTrip / 2);

    const before = [processorTimeOf(client.folder), processorTimeOf(bare.folder)] as const;
    // The use of this Node process is added to the shell's side only. It comes in microseconds,
    // while the other readings are in seconds.
    const main = process.cpuUsage();
    await wait(IDLE_S * 1000);
    const { user, system } = process.cpuUsage(main);
    const own = processorTimeOf(client.folder) - before[0] + (user + system) / 1e6;
    // 0.05 s used during 5 s are 1 per cent of a core.
    const share = (seconds: number) => (seconds / IDLE_S) * 100;
    const plain = processorTimeOf(bare.folder) - before[1];
    add(`processor use of ${WINDOWS + 1} idle windows`, '%', share(own), share(plain), 'near 0');
  } finally {
    await client.close();
    await bare.close();
  }
  return rows;
};
export default bench;
