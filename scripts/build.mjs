import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { setUp } from './setup.mjs';
import { alone, main, root, run, together } from './tools.mjs';

/** Builds into dist/ what has changed since the last build: the pages, and the programs that Node runs. */

const NODE_PROGRAMS = {
  main: 'main-process/main.ts',
  platform: 'platform/local-cloud/standalone.ts',
  'platform-thread': 'main-process/start/platform-thread.ts',
  'document-reader': 'platform/local-cloud/transcoding/document-reader.ts',
};
const SHELL_PAGE_SCRIPT = 'platform/shell/page/script.ts';
/** Several builds of one work tree can stand side by side: DIST names the folder below the root. */
export const dist = process.env.DIST || 'dist';
const PARENT_CHECK_MS = 1000;
/** Packages that npm may have failed to install: the pages are built anew once they are there. */
const OPTIONAL_PACKAGES = Object.keys(
  JSON.parse(readFileSync(join(root, 'package.json'), 'utf8')).optionalDependencies,
).map((name) => `node_modules/${name}/package.json`);
const VIEWER_SOURCES = [
  ...[
    'common',
    'renderer/foundation/theme',
    'renderer/foundation/icons',
    'renderer/foundation/language',
    'renderer/foundation/utilities',
  ].map((name) => `src/${name}`),
  ...['viewer', 'im', 'av-engine', 'whiteboard', 'signalling', 'storage'].map((name) => `platform/${name}`),
];
const SETTINGS = ['package-lock.json', 'tsconfig.json', 'vite.config.ts', 'scripts/build.mjs'];

function* filesBelow(path) {
  const full = join(root, path);
  if (!existsSync(full)) return;
  if (!statSync(full).isDirectory()) return yield path;
  for (const entry of readdirSync(full, { withFileTypes: true })) {
    const child = `${path}/${entry.name}`;
    if (entry.isDirectory()) yield* filesBelow(child);
    else if (!entry.name.endsWith('.test.ts')) yield child;
  }
}

function fingerprint(inputs) {
  const hash = createHash('sha256');
  for (const input of [...inputs, ...SETTINGS]) {
    for (const file of filesBelow(input)) {
      const { mtimeMs, size } = statSync(join(root, file));
      hash.update(`${file}\n${mtimeMs}\n${size}\n`);
    }
  }
  return hash.digest('hex');
}

async function buildWhenStale(name, inputs, build) {
  const stamp = join(root, dist, `.${name}`);
  const wanted = fingerprint(inputs);
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === wanted) return;
  console.log(`Building ${name} …`);
  await build();
  mkdirSync(join(root, dist), { recursive: true });
  writeFileSync(stamp, wanted);
}

async function buildPrograms() {
  const { build } = await import('esbuild');
  const common = { absWorkingDir: root, bundle: true, sourcemap: 'linked', logLevel: 'warning' };
  await build({
    ...common,
    entryPoints: NODE_PROGRAMS,
    outdir: dist,
    chunkNames: 'chunks/[name]-[hash]',
    splitting: true,
    format: 'esm',
    platform: 'node',
    target: 'node20',
    packages: 'external',
  });
  await build({
    ...common,
    sourcemap: false,
    entryPoints: [SHELL_PAGE_SCRIPT],
    outfile: `${dist}/shell-page.js`,
    format: 'iife',
    platform: 'browser',
    target: 'chrome120',
    minify: true,
  });
}

/** In a process of its own, since the builder turns its process to production. */
async function buildPages(...options) {
  const builder = join(root, 'node_modules', 'vite', 'bin', 'vite.js');
  const status = await run(process.execPath, [builder, 'build', '--logLevel=warn', ...options]);
  if (status !== 0) throw new Error('The pages could not be built.');
}

/** What viewers of a live open in their browsers. */
const buildViewerPage = () => buildPages('--config=platform/viewer/vite.config.ts');

/** Installs what is missing and builds what is stale. `--watch` needs no more of the pages than that they exist. */
export async function prepare({ isWatched = false, ...needs } = {}) {
  await alone(async () => {
    await setUp(needs);
    const hasPages = isWatched && existsSync(join(root, dist, '.pages'));
    await together([
      buildWhenStale('programs', ['main-process', 'platform', 'src/common'], buildPrograms),
      hasPages || buildWhenStale('pages', ['src', 'platform', ...OPTIONAL_PACKAGES], () => buildPages()),
      isWatched || buildWhenStale('viewer page', VIEWER_SOURCES, buildViewerPage),
    ]);
  });
}

/** Runs a built program with this command's own arguments. */
export async function runProgram(name) {
  if (process.env.npm_lifecycle_event) endWithNpm();
  process.setSourceMapsEnabled(true);
  await import(pathToFileURL(join(root, dist, `${name}.js`)).href);
}

/** Ends this process together with npm: a signal to npm from outside ends only npm and the shell that it runs. */
export function endWithNpm() {
  const shell = process.ppid;
  const check = () => {
    if (process.ppid !== shell) process.kill(process.pid, 'SIGTERM');
  };
  setInterval(check, PARENT_CHECK_MS).unref();
}

if (import.meta.url === pathToFileURL(process.argv[1]).href) {
  await main(() => prepare({ browser: false }));
}
