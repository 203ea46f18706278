/*
 * Measures two costs of the shared foundation. The first is the difference in loading time between
 * an empty page and a full one, both built into a temporary folder and opened in a real shell. The
 * second is the time a long list needs in a test page, for opening and for one more row. The two
 * parts share no state and run one after the other, so neither disturbs the other's times.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { ShellWindow } from '../../platform/shell';
import { median, type Bench, type BenchRow } from '../support/bench';
import type * as ListPage from '../support/list-page';
import { startTestPages } from '../support/pages';
import { startTestShell } from '../support/shell';
import { until } from '../support/until';
import { buildViews, bundleViews } from '../support/views';

declare const listPage: typeof ListPage;

const STARTS = 15;
const STARTS_BEFORE = 3;
const ROWS = 10_000;
const source = fileURLToPath(new URL('../support/foundation-start', import.meta.url));

/** Two pages in turn, in the client's own shell; both have been open before, as in daily use. */
async function addedStart(): Promise<BenchRow> {
  const pagesFolder = await mkdtemp(join(tmpdir(), 'foundation-'));
  const input = ['empty.html', 'full.html'].map((page) => join(source, page));
  await buildViews({ root: source, build: { outDir: pagesFolder, rollupOptions: { input } } });

  const settings = { language: 'zh' };
  const client = await startTestShell({}, { debugPort: 0, pagesFolder, onRequest: () => settings });
  const times: Record<'empty' | 'full', number[]> = { empty: [], full: [] };
  let before: ShellWindow | undefined;
  for (let count = 0; count < STARTS_BEFORE + STARTS; count += 1) {
    // The pages take turns, so a machine that slows down or speeds up during the run affects both
    // alike.
    for (const page of ['empty', 'full'] as const) {
      const window = await client.open(page);
      const loaded = `performance.getEntriesByType('navigation')[0].loadEventEnd`;
      // loadEventEnd stays 0 until the load event is over, so the value is asked for again until
      // there is one.
      times[page].push(await until(() => client.run(page, loaded)));
      // The client ends with its last window.
      await before?.close();
      // The window is kept open until the next one has loaded; closing it at once would leave the
      // client without any.
      before = window;
    }
  }
  await client.close();
  await rm(pagesFolder, { recursive: true });
  // Of 18 times the first three are dropped. Medians of 180 ms and 120 ms then give 60 ms for the
  // foundation.
  const usual = (page: 'empty' | 'full') => median(times[page].slice(STARTS_BEFORE));
  return {
    what: 'What the whole foundation adds to the start of an empty page',
    figure: usual('full') - usual('empty'),
    unit: 'ms',
    aim: 'under 100 ms',
  };
}

async function chatList(): Promise<BenchRow[]> {
  const pages = await startTestPages();
  const page = await pages.open({ script: await bundleViews('tests/support/list-page.ts', 'listPage') });
  const { opened, grown } = await page.evaluate(async (count) => {
    const times = { opened: [] as number[], grown: [] as number[] };
    for (let turn = 0; turn < 11; turn += 1) times.opened.push(await listPage.open(count));
    for (let turn = 0; turn < 51; turn += 1) {
      // Lets a frame pass first, so that work left from the row before does not count towards this
      // one.
      await listPage.frame();
      times.grown.push(await listPage.addRows(1));
    }
    return times;
  }, ROWS);
  await pages.close();
  return [
    { what: `Chat of ${ROWS} rows: first picture`, figure: median(opened), unit: 'ms', aim: 'under 10 ms' },
    { what: '  one more row', figure: median(grown), unit: 'ms', aim: 'under 4 ms' },
  ];
}

const bench: Bench = async () => [await addedStart(), ...(await chatList())];
export default bench;
