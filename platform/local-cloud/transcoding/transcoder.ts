import { existsSync } from 'node:fs';
import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { CloudServices } from '../contract';
import { isSampleName, SAMPLE_PREFIX, samplePath } from '../samples';
import { keyOf, openObjects } from '../storage/objects';
import { SECOND } from '../world/clock';
import { find } from '../world/find';
import type { Material } from '../world/model';
import type { Page } from './drawing';
import { readPagesApart } from './read-apart';

/** Long enough that people see the state "being converted". */
const SHORTEST_WORK_MS = 2 * SECOND;
const STORAGE_PREFIX = '/local/storage/';

export const suffixOf = (name: string) => /\.([^./\\?#]+)$/.exec(name)?.[1]?.toLowerCase() ?? '';
export const hasPages = (name: string) => ['pdf', 'doc', 'docx', 'ppt', 'pptx'].includes(suffixOf(name));

/**
 * Turns documents into page pictures, in the background. The pictures outlive a deleted file: boards of
 * earlier classes still show them.
 */
function createTranscoder({ world, origin, dataFolder, documentReader, office, log }: CloudServices) {
  const objects = openObjects(join(dataFolder, 'storage'));
  const folder = (id: string) => join(dataFolder, 'pages', id);
  /** Drawings and pictures. */
  const pagePath = (id: string, name: string, kind: 'svg' | 'jpg') => join(folder(id), `${name}.${kind}`);

  function sourcePath({ url }: Material): string | undefined {
    if (!url.startsWith(`${origin()}/`)) return undefined;
    const { pathname } = new URL(url);
    const name = pathname.slice(SAMPLE_PREFIX.length);
    if (pathname.startsWith(SAMPLE_PREFIX)) return isSampleName(name) ? samplePath(name) : undefined;
    const key = pathname.startsWith(STORAGE_PREFIX) ? keyOf(pathname, STORAGE_PREFIX) : undefined;
    return key && objects.path(key);
  }

  async function storePages(id: string, suffix: string, bytes: Uint8Array, reader = office) {
    const document = { suffix, bytes, office: reader };
    const { width, height, pages, steps = [] } = await readPagesApart(documentReader, document);
    await mkdir(folder(id), { recursive: true });
    const drawings = pages.flatMap((page, index) => [
      [`${index + 1}`, page] as const,
      ...(steps[index] ?? []).map((drawing, step) => [`${index + 1}_${step + 1}`, drawing] as const),
    ]);
    const kind = (page: Page) => (typeof page === 'string' ? 'svg' : 'jpg');
    await Promise.all(drawings.map(([name, page]) => writeFile(pagePath(id, name, kind(page)), page)));
    return { resolution: `${width}x${height}`, page_count: pages.length };
  }

  async function drawPages(material: Material): Promise<void> {
    const source = sourcePath(material);
    if (!source) throw new Error('the file is not in this storage');
    const suffix = suffixOf(material.url) || suffixOf(material.name);
    const bytes = new Uint8Array(await readFile(source));
    // The demo's own files look the same either way, and LibreOffice takes seconds.
    const reader = material.url.includes(SAMPLE_PREFIX) ? '' : office;
    Object.assign(material, await storePages(material.id, suffix, bytes, reader));
  }

  const running = new Map<string, Promise<void>>();
  function work(material: Material): Promise<void> {
    const { id } = material;
    let job = running.get(id);
    if (!job) {
      job = drawPages(material)
        .catch((error) => {
          // A document whose pages are known can be read: the next look at it tries again.
          material.failed = !material.page_count;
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

  return {
    /** Draws the pages of a document that belongs to no drive. */
    storePages,
    start(material: Material): void {
      if (!hasPages(material.url) && !hasPages(material.name)) return;
      material.ready_at ||= world.now() + SHORTEST_WORK_MS;
      void work(material);
    },
    /** Restarts conversions that the last run did not finish. */
    resume(): void {
      for (const material of Object.values(world.data.materials)) {
        if (material.ready_at && !material.page_count && !material.failed) void work(material);
      }
    },
    /** Pages of the demo's own files are drawn when somebody looks for the first time. */
    async openPages(id: string): Promise<void> {
      const material = find(world.data.materials, id);
      if (running.has(id)) await running.get(id);
      else if (material?.page_count && !existsSync(folder(id))) await work(material);
    },
    /** `name`: "3", or "3_1" after the first click. */
    pageFile(id: string, name: string): string | undefined {
      return [pagePath(id, name, 'jpg'), pagePath(id, name, 'svg')].find((path) => existsSync(path));
    },
    /** By page, how many pictures it has. */
    async steps(id: string): Promise<number[]> {
      const counts: number[] = [];
      for (const name of await readdir(folder(id)).catch(() => [])) {
        const page = parseInt(name) - 1;
        counts[page] = (counts[page] ?? 0) + 1;
      }
      return counts;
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
