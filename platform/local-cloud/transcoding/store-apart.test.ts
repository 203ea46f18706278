/*
 * Runs storePagesApart against the real reader, bundled once for all tests, and against small
 * scripted workers that hang, wait, report a process or throw. The `store` helper collects the
 * progress told to the client, or rejects with the problem. Its runs share one pages folder, where
 * pictures left by an earlier run count as done for a later one. The last test needs no worker and
 * calls openPackage itself.
 */
import { spawn } from 'node:child_process';
import { randomBytes, randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';
import { strToU8, zipSync } from 'fflate';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { samplePath } from '../samples';
import { openPackage } from './package';
import { storePagesApart } from './store-apart';
import type { Progress } from './store-pages';

let folder: string;
let program: string;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'reader-'));
  program = join(folder, 'document-reader.mjs');
  await build({
    entryPoints: [fileURLToPath(new URL('./document-reader.ts', import.meta.url))],
    bundle: true,
    platform: 'node',
    format: 'esm',
    // Loaded for PDF files only.
    external: ['@napi-rs/canvas', 'pdfjs-dist'],
    outfile: program,
    logLevel: 'error',
  });
});
afterAll(() => rm(folder, { recursive: true }));

const store = (bytes: Uint8Array, reader = program, limitMs?: number) => {
  const told: Progress[] = [];
  const document = { bytes, office: '', folder: join(folder, 'pages') };
  return storePagesApart(reader, document, (progress) => told.push(progress), { limitMs }).then(() => told);
};

async function readerOf(source: string): Promise<string> {
  const path = join(folder, `${randomUUID()}.mjs`);
  await writeFile(path, source);
  return path;
}

test('a document is read beside the client, and one that never ends is given up', async () => {
  const slides = new Uint8Array(await readFile(samplePath('slides.pptx')));
  expect((await store(slides)).at(-1)).toMatchObject({ pagesDone: 5, steps: [1, 1, 1, 4, 1] });
  expect(await readdir(join(folder, 'pages'))).toContain('4_3.svg');

  // Half a million tags open and none closes, so from each '<' the tag pattern of parseXml
  // searches the rest of the text in vain. The reader is ended when a check, made every 500 ms,
  // finds 250 ms of processor time used.
  const endless = zipSync({ 'word/document.xml': strToU8('<a'.repeat(500_000)) });
  await expect(store(endless, program, 500)).rejects.toMatchObject({ problem: 'tooSlow' });
});

test('an interrupted document goes on behind the pages that are there', async () => {
  const pages = join(folder, 'pages');
  await rm(pages, { recursive: true, force: true });
  await mkdir(pages);
  await writeFile(join(pages, '1.svg'), 'drawn before');
  await writeFile(join(pages, 'unfinished'), '<svg');
  const told = await store(new Uint8Array(await readFile(samplePath('slides.pptx'))));
  // Page 1 counts as done from the start, so the first report says 2. Page 4 has four pictures but
  // is reported once, after its last.
  expect(told.map(({ pagesDone }) => pagesDone)).toEqual([2, 3, 4, 5]);
  expect(await readFile(join(pages, '1.svg'), 'utf8')).toBe('drawn before');
  expect((await readdir(pages)).sort()).toEqual(
    ['1', '2', '3', '4', '4_1', '4_2', '4_3', '5'].map((name) => `${name}.svg`).concat('steps.json'),
  );
});

test('after a page that never ends another reader goes on, but not for ever', async () => {
  // The inner loop can't end within a run, since `hopeless` is fixed when a worker starts. For 2
  // and 4 that makes three runs: the first is ended at 2, the second at 4, and the third passes
  // both and reports them.
  const readerThatHangsAt = (pages: string) =>
    readerOf(`import { parentPort, workerData } from 'node:worker_threads';
      for (const begun of ${pages}) {
        parentPort.postMessage({ begun });
        while (!workerData.hopeless.includes(begun));
      }
      parentPort.postMessage({ progress: { pagesDone: workerData.hopeless.join() } });
      parentPort.postMessage({ result: {} });`);
  expect(await store(new Uint8Array(), await readerThatHangsAt(`['2', '4']`), 500)).toEqual([
    { pagesDone: '2,4' },
  ]);
  // The string yields its digits one by one. Five of them become hopeless; the sixth run is ended
  // at 6, finds MOST_HOPELESS reached, and its error is passed on.
  const endless = await readerThatHangsAt(`'123456789'`);
  await expect(store(new Uint8Array(), endless, 100)).rejects.toMatchObject({ problem: 'tooSlow' });
  // Nobody can save it as pdf.
  await expect(store(strToU8('%PDF-1.7'), endless, 100)).rejects.toMatchObject({ problem: 'tooComplex' });
});

test('a document that waits for a busy machine is read in the end', async () => {
  const waiting = await readerOf(`import { parentPort } from 'node:worker_threads';
    setTimeout(() => parentPort.postMessage({ result: {} }), 300);`);
  // The limit is checked several times before the answer comes after 300 ms, but as no processor
  // time seems to be used, the reader is left alone.
  const usage = vi.spyOn(process, 'cpuUsage').mockReturnValue({ user: 0, system: 0 });
  await store(new Uint8Array(), waiting, 50);
  usage.mockRestore();
});

test('LibreOffice has the time that it needs, and ends with the reader that began it', async () => {
  const files = await mkdtemp(join(folder, 'office-'));
  const office = spawn(process.execPath, ['-e', 'setTimeout(() => {}, 60_000)'], { detached: true });
  // Listened for before the reader starts, because an exit that comes before its listener would be
  // missed.
  const ended = once(office, 'exit');
  const run = JSON.stringify({ office: { processId: office.pid, folder: files } });
  const reader = await readerOf(`import { parentPort } from 'node:worker_threads';
    parentPort.postMessage(${run});
    setTimeout(() => { throw new Error('No module'); }, 300);`);
  let looks = 0;
  // Calls without `before` set a new starting point: the first when the reader starts, the second
  // when its office message arrives. From then on a check would see 1e9 µs, which is 1,000,000 ms
  // against 25, and end the reader as 'tooSlow' if `office` did not hold it back.
  const usage = vi.spyOn(process, 'cpuUsage').mockImplementation((before) => {
    if (!before) looks += 1;
    // The client is busy from the moment at which LibreOffice begins.
    return { user: looks > 1 ? 1e9 : 0, system: 0 };
  });
  await expect(store(new Uint8Array(), reader, 50)).rejects.toMatchObject({ problem: 'unknown' });
  usage.mockRestore();
  expect(await ended).toEqual([null, 'SIGKILL']);
  expect(existsSync(files)).toBe(false);
});

test('a document that can’t be read says why, also when its reader breaks down', async () => {
  await expect(store(strToU8('%PDF-1.7'))).rejects.toMatchObject({ problem: 'damaged' });
  const broken = await readerOf(`throw new Error('No module');`);
  await expect(store(new Uint8Array(), broken)).rejects.toMatchObject({
    problem: 'unknown',
    message: 'No module',
  });
  // Node gives this code to a worker that exceeds its resourceLimits. The bytes are no PDF, hence
  // 'tooSlow' and not 'tooComplex'.
  const greedy = await readerOf(
    `throw Object.assign(new Error('heap'), { code: 'ERR_WORKER_OUT_OF_MEMORY' });`,
  );
  await expect(store(new Uint8Array(), greedy)).rejects.toMatchObject({ problem: 'tooSlow' });
});

test('a small file that claims to hold more than the memory takes is not unpacked', async () => {
  // Random bytes hardly shrink, so the file stays near 700,000 bytes. The 600 MiB claimed below
  // are about 900 times that, a ratio that deflate can reach.
  const file = Buffer.from(zipSync({ 'word/media/picture.png': randomBytes(700_000) }));
  const SIZE_IN_DIRECTORY = 24;
  file.writeUInt32LE(600 * 1024 * 1024, file.indexOf('PK\x01\x02') + SIZE_IN_DIRECTORY);
  await expect(openPackage(file)).rejects.toThrow('holds too much');
});
