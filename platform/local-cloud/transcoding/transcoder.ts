import { rm } from 'node:fs/promises';
import type { CloudServices } from '../contract';
import { SECOND } from '../world/clock';
import { find } from '../world/find';
import type { Material } from '../world/model';
import type { Outline } from './drawing';
import { findOffice, officeSetUp } from './office';
import { awaitPage, beginOrders, pause } from './orders';
import { openPageFolders } from './page-folders';
import { problemOf, PROBLEMS } from './problems';
import { openQueue } from './queue';
import { isSample, openSources } from './sources';
import { storePagesApart } from './store-apart';
import type { Progress } from './store-pages';

/** Long enough that people see the state "being converted". */
const SHORTEST_WORK_MS = 2 * SECOND;

/** Some of its pages can be used, while the others are drawn or after that has failed. */
export const isPartial = ({ pages_done }: Material) => pages_done !== undefined;

export const suffixOf = (name: string) => /\.([^./\\?#]+)$/.exec(name)?.[1]?.toLowerCase() ?? '';
export const isSlides = (name: string) => ['ppt', 'pptx'].includes(suffixOf(name));
export const hasPages = (name: string) => isSlides(name) || ['pdf', 'doc', 'docx'].includes(suffixOf(name));

const describe = ({ width, height, steps }: Outline) => ({
  resolution: `${width}x${height}`,
  page_count: steps.length,
  failed: false,
});

/**
 * Turns documents into page pictures, in the background. The pictures outlive a deleted file: boards of
 * earlier classes still show them.
 */
function createTranscoder(services: CloudServices) {
  const { world, dataFolder, documentReader, office, log } = services;
  const readSource = openSources(services);
  const folders = openPageFolders(dataFolder);
  /** To the readers of documents. */
  const orders = new Map<string, Int32Array>();
  /** End the work on documents that are deleted before their first page. */
  const endings = new Map<string, AbortController>();
  const queue = openQueue();
  let isClosed = false;

  async function storePages(id: string, bytes: Uint8Array, reader = office, tell = (_: Progress) => {}) {
    const own = beginOrders(orders.get(id));
    orders.set(id, own);
    const document = { bytes, orders: own, office: reader ?? findOffice(), folder: folders.unfinished(id) };
    const signal = endings.get(id)?.signal;
    const result = await storePagesApart(documentReader, document, tell, { signal });
    if (result.pagesDone === result.steps.length) await folders.finish(id);
    return result;
  }

  /** False when it has left its turn to another document before it was done. */
  async function drawPages(material: Material): Promise<boolean> {
    const bytes = await readSource(material);
    const isNew = !material.page_count || isPartial(material);
    if (!isPartial(material)) await rm(folders.unfinished(material.id), { recursive: true, force: true });
    // The demo's own files look the same without LibreOffice, which takes seconds.
    const reader = isSample(material) ? '' : office;
    const result = await storePages(material.id, bytes, reader, (progress) => {
      if (!isNew) return;
      const isFirst = !isPartial(material);
      Object.assign(material, { ...describe(progress), pages_done: progress.pagesDone, problem: undefined });
      if (isFirst) void world.changed();
      // Other formats would be converted from their start again.
      const isMovable = suffixOf(material.url) === 'pdf';
      if (isMovable && queue.hasUrgent()) pause(orders.get(material.id)!);
    });
    if (result.pagesDone < result.steps.length) return false;
    if (result.problem && !isSample(material)) {
      log('warn', `Pages of ${material.name}: ${PROBLEMS[result.problem].en}`);
    }
    const problem = isSample(material) ? undefined : result.problem;
    const has_media = result.hasMedia || undefined;
    Object.assign(material, { ...describe(result), pages_done: undefined, problem, has_media });
    return true;
  }

  async function begin(material: Material, { signal }: AbortController): Promise<void> {
    if (isSample(material)) return void (await drawPages(material));
    if (suffixOf(material.url) !== 'pdf') await officeSetUp();
    const isWanted = () => !isClosed && !signal.aborted;
    const draw = async () => isWanted() && drawPages(material);
    while (isWanted() && !(await queue.take(material.id, !material.page_count, draw)));
  }

  const running = new Map<string, Promise<void>>();
  function work(material: Material): Promise<void> {
    const { id } = material;
    let job = running.get(id);
    if (!job) {
      const ending = new AbortController();
      endings.set(id, ending);
      job = begin(material, ending)
        .catch((error) => {
          if (ending.signal.aborted) return rm(folders.unfinished(id), { recursive: true, force: true });
          // A whole document whose pages are known can be read: the next look at it tries again.
          material.failed = !material.page_count;
          if (material.failed || isPartial(material)) material.problem = problemOf(error);
          log('warn', `Pages of ${material.name}: ${error instanceof Error ? error.message : error}`);
        })
        .finally(() => {
          running.delete(id);
          orders.delete(id);
          endings.delete(id);
          if (!isClosed) void world.changed();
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
    storePages: (id: string, bytes: Uint8Array) =>
      queue.take(id, true, () => storePages(id, bytes)).finally(() => orders.delete(id)),
    start(material: Material): void {
      if (!hasPages(material.url) && !hasPages(material.name)) return;
      material.ready_at ||= world.now() + SHORTEST_WORK_MS;
      void work(material);
    },
    /** Boards may show a deleted document that has pages already: then the rest is still drawn. */
    delete({ id, page_count }: Material): void {
      delete world.data.materials[id];
      if (!page_count) endings.get(id)?.abort();
    },
    /** Restarts conversions that the last run did not finish, or could have done better. */
    resume(): void {
      void improve();
      folders
        .closeDeleted((id) => orders.has(id) || !!find(world.data.materials, id))
        .catch((error: Error) => log('warn', `Pages of deleted documents: ${error.message}`));
      for (const material of Object.values(world.data.materials)) {
        const isLeft = !material.page_count || (isPartial(material) && !material.problem);
        if (material.ready_at && isLeft && !material.failed) void work(material);
      }
    },
    /** Pages of the demo's own files are drawn when somebody looks for the first time. */
    async openPages(id: string): Promise<void> {
      const material = find(world.data.materials, id);
      if (folders.isWhole(id) || !material || isPartial(material)) return;
      if (running.has(id) || material.page_count) await work(material);
    },
    /** For a page without a picture. True: it is on its way, and drawn before those that nobody waits for. */
    expect(id: string, page: number, isInRow: boolean): boolean {
      const own = orders.get(id);
      if (own) awaitPage(own, page, isInRow);
      queue.hurry(id);
      return running.has(id) && !folders.isWhole(id);
    },
    pageFile: folders.picture,
    steps: folders.steps,
    /** The next run goes on with what is left. */
    close(): void {
      isClosed = true;
      orders.forEach(pause);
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
