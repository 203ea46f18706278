import { existsSync } from 'node:fs';
import { readdir, readFile, rename, rm } from 'node:fs/promises';
import { join, parse } from 'node:path';
import { atMost } from '@common/at-most';
import type { CloudServices } from '../contract';
import { isSampleName, SAMPLE_PREFIX, samplePath } from '../samples';
import { keyOf, openObjects } from '../storage/objects';
import { SECOND } from '../world/clock';
import { find } from '../world/find';
import type { Material } from '../world/model';
import { STEPS_FILE, stepsOf, type Outline } from './drawing';
import { findOffice, officeSetUp } from './office';
import { problemOf, UnreadableDocument } from './problems';
import { storePagesApart } from './store-apart';
import type { Progress } from './store-pages';

/** Long enough that people see the state "being converted". */
const SHORTEST_WORK_MS = 2 * SECOND;
const MOST_AT_ONCE = 2;
const STORAGE_PREFIX = '/local/storage/';

/** Some of its pages can be used, while the others are drawn or after that has failed. */
export const isPartial = ({ pages_done }: Material) => pages_done !== undefined;

export const suffixOf = (name: string) => /\.([^./\\?#]+)$/.exec(name)?.[1]?.toLowerCase() ?? '';
export const hasPages = (name: string) => ['pdf', 'doc', 'docx', 'ppt', 'pptx'].includes(suffixOf(name));

/**
 * Turns documents into page pictures, in the background. The pictures outlive a deleted file: boards of
 * earlier classes still show them.
 */
function createTranscoder({ world, origin, dataFolder, documentReader, office, log }: CloudServices) {
  const objects = openObjects(join(dataFolder, 'storage'));
  const folder = (id: string) => join(dataFolder, 'pages', id);
  /** Its pages are read here as long as there is no whole document. */
  const unfinished = (id: string) => `${folder(id)}.new`;
  /** By document that is being read, the page that somebody waits for. */
  const awaitedPages = new Map<string, Int32Array>();
  const inTurn = atMost(MOST_AT_ONCE);
  const isSample = ({ url }: Material) => url.includes(SAMPLE_PREFIX);

  function sourcePath({ url }: Material): string | undefined {
    if (!url.startsWith(`${origin()}/`)) return undefined;
    const { pathname } = new URL(url);
    const name = pathname.slice(SAMPLE_PREFIX.length);
    if (pathname.startsWith(SAMPLE_PREFIX)) return isSampleName(name) ? samplePath(name) : undefined;
    const key = pathname.startsWith(STORAGE_PREFIX) ? keyOf(pathname, STORAGE_PREFIX) : undefined;
    return key && objects.path(key);
  }

  /** Pictures come into a folder of their own, so that half a document never passes for a whole one. */
  async function storePages(id: string, bytes: Uint8Array, reader = office, tell = (_: Progress) => {}) {
    const awaited = new Int32Array(new SharedArrayBuffer(Int32Array.BYTES_PER_ELEMENT));
    awaitedPages.set(id, awaited);
    const document = { bytes, awaited, office: reader ?? findOffice(), folder: unfinished(id) };
    const outline = await storePagesApart(documentReader, document, tell).finally(() =>
      awaitedPages.delete(id),
    );
    await rm(folder(id), { recursive: true, force: true });
    await rename(unfinished(id), folder(id));
    return outline;
  }

  const describe = ({ width, height, steps }: Outline) => ({
    resolution: `${width}x${height}`,
    page_count: steps.length,
    failed: false,
  });

  async function drawPages(material: Material): Promise<void> {
    const source = sourcePath(material);
    if (!source) throw new UnreadableDocument('unknown', 'the file is not in this storage');
    const bytes = new Uint8Array(await readFile(source));
    const isNew = !material.page_count || isPartial(material);
    if (!isPartial(material)) await rm(unfinished(material.id), { recursive: true, force: true });
    // The demo's own files look the same without LibreOffice, which takes seconds.
    const reader = isSample(material) ? '' : office;
    const outline = await storePages(material.id, bytes, reader, ({ pagesDone, ...progress }) => {
      if (!isNew) return;
      const isFirst = !isPartial(material);
      Object.assign(material, { ...describe(progress), pages_done: pagesDone, problem: undefined });
      if (isFirst) void world.changed();
    });
    if (outline.problem && !isSample(material)) {
      log('warn', `Pages of ${material.name}: drawn without LibreOffice`);
    }
    const problem = isSample(material) ? undefined : outline.problem;
    Object.assign(material, { ...describe(outline), pages_done: undefined, problem });
  }

  async function begin(material: Material): Promise<void> {
    if (isSample(material)) return drawPages(material);
    if (suffixOf(material.url) !== 'pdf') await officeSetUp();
    return inTurn(() => drawPages(material));
  }

  const running = new Map<string, Promise<void>>();
  function work(material: Material): Promise<void> {
    const { id } = material;
    let job = running.get(id);
    if (!job) {
      job = begin(material)
        .catch((error) => {
          // A whole document whose pages are known can be read: the next look at it tries again.
          material.failed = !material.page_count;
          if (material.failed || isPartial(material)) material.problem = problemOf(error);
          log('warn', `Pages of ${material.name}: ${error instanceof Error ? error.message : error}`);
        })
        .finally(() => {
          running.delete(id);
          void world.changed();
        });
      running.set(id, job);
    }
    return job;
  }

  /** Converts files again that were converted before LibreOffice was installed. */
  async function improve(): Promise<void> {
    const lacking = Object.values(world.data.materials).filter(
      ({ problem }) => problem === 'simplified' || problem === 'oldFormat',
    );
    if (lacking.length === 0) return;
    await officeSetUp();
    if (office ?? findOffice()) lacking.forEach((material) => void work(material));
  }

  return {
    /** Draws the pages of a document that belongs to no drive. */
    storePages: (id: string, bytes: Uint8Array) => inTurn(() => storePages(id, bytes)),
    start(material: Material): void {
      if (!hasPages(material.url) && !hasPages(material.name)) return;
      material.ready_at ||= world.now() + SHORTEST_WORK_MS;
      void work(material);
    },
    /** Restarts conversions that the last run did not finish, or could have done better. */
    resume(): void {
      void improve();
      for (const material of Object.values(world.data.materials)) {
        const isLeft = !material.page_count || (isPartial(material) && !material.problem);
        if (material.ready_at && isLeft && !material.failed) void work(material);
      }
    },
    /** Pages of the demo's own files are drawn when somebody looks for the first time. */
    async openPages(id: string): Promise<void> {
      const material = find(world.data.materials, id);
      if (existsSync(folder(id)) || !material || isPartial(material)) return;
      if (running.has(id) || material.page_count) await work(material);
    },
    /** `name`: "3", or "3_1" after the first click. */
    pageFile(id: string, name: string): string | undefined {
      const paths = [folder(id), unfinished(id)].flatMap((place) =>
        ['jpg', 'svg'].map((kind) => join(place, `${name}.${kind}`)),
      );
      return paths.find((path) => existsSync(path));
    },
    /** For a page without a picture. True: it is on its way, and drawn before the others now. */
    expect(id: string, page: number): boolean {
      awaitedPages.get(id)?.fill(page);
      return running.has(id) && !existsSync(folder(id));
    },
    /** By page, how many pictures it has or will have. */
    async steps(id: string): Promise<number[]> {
      const place = existsSync(folder(id)) ? folder(id) : unfinished(id);
      const stored = await readFile(join(place, STEPS_FILE), 'utf8').catch(() => undefined);
      if (stored) return JSON.parse(stored) as number[];
      // Documents of earlier versions have pictures alone.
      return stepsOf((await readdir(place).catch(() => [])).map((file) => parse(file).name));
    },
  };
}

export type Transcoder = ReturnType<typeof createTranscoder>;

const transcoders = new WeakMap<CloudServices, Transcoder>();

/** One for each server: drives, classes and lives share its pages. */
export function transcoderOf(services: CloudServices): Transcoder {
  let transcoder = transcoders.get(services);
  if (!transcoder) transcoders.set(services, (transcoder = createTranscoder(services)));
  return transcoder;
}
