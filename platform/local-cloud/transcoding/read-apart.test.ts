/*
 * Checks that documents are read in a worker thread within limits of time and memory, and that
 * failures there reach the caller as errors. The real reader is bundled once into a temporary
 * folder, since a worker needs a program file; two tests write tiny programs of their own there to
 * imitate a slow and a failing reader. The last test unpacks a file directly, without a worker.
 */
import { randomBytes } from 'node:crypto';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';
import { strToU8, zipSync } from 'fflate';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { samplePath } from '../samples';
import { openPackage } from './package';
import { readPagesApart } from './read-apart';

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

test('a document is read beside the client, and one that never ends is given up', async () => {
  const slides = new Uint8Array(await readFile(samplePath('slides.pptx')));
  expect((await readPagesApart(program, { suffix: 'pptx', bytes: slides })).pages).toHaveLength(5);

  // Half a million tags that are opened and never closed keep the parser computing, so the limit
  // of 500 ms ends it.
  const endless = zipSync({ 'word/document.xml': strToU8('<a'.repeat(500_000)) });
  await expect(readPagesApart(program, { suffix: 'docx', bytes: endless }, 500)).rejects.toThrow('too long');
});

test('a document that waits for a busy machine is read in the end', async () => {
  const waiting = join(folder, 'waiting.mjs');
  const program = `import { parentPort } from 'node:worker_threads';
    setTimeout(() => parentPort.postMessage('pages'), 300);`;
  await writeFile(waiting, program);
  // With no processor time on record the worker counts as waiting. The check every 50 ms thus
  // passes several times before the answer comes after 300 ms.
  const usage = vi.spyOn(process, 'cpuUsage').mockReturnValue({ user: 0, system: 0 });
  expect(await readPagesApart(waiting, { suffix: 'pdf', bytes: new Uint8Array() }, 50)).toBe('pages');
  usage.mockRestore();
});

test('a document that can’t be read says why', async () => {
  const program = join(folder, 'failing.mjs');
  // Throws a plain record, not an Error, and its message must still arrive.
  await writeFile(program, `throw { message: 'Invalid PDF structure.' };`);
  await expect(readPagesApart(program, { suffix: 'pdf', bytes: new Uint8Array() })).rejects.toThrow(
    'Invalid PDF',
  );
});

test('a small file that claims to hold more than the memory takes is not unpacked', async () => {
  const file = Buffer.from(zipSync({ 'word/media/picture.png': randomBytes(700_000) }));
  const SIZE_IN_DIRECTORY = 24;
  // Overwrites the unpacked size in the archive's directory, whose entry starts with this
  // signature: the file claims 600 MB but holds 700,000 bytes.
  file.writeUInt32LE(600 * 1024 * 1024, file.indexOf('PK\x01\x02') + SIZE_IN_DIRECTORY);
  await expect(openPackage(file)).rejects.toThrow('holds too much');
});
