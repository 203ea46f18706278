import { mkdirSync, readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { dist, prepare } from './build.mjs';
import { main, root } from './tools.mjs';

/** `npm run bench [-- name …]`: measures speed, one file in tests/bench after the other. */

function print(rows) {
  for (const { what, figure, unit, aim } of rows) {
    const shown = figure >= 100 ? figure.toFixed(0) : figure.toPrecision(3);
    console.log(`  ${what.padEnd(64)} ${shown.padStart(9)} ${unit}${aim ? `   (aim: ${aim})` : ''}`);
  }
}

await main(async () => {
  await prepare();
  const { build } = await import('esbuild');
  const folder = join(root, dist, 'bench');
  const asked = process.argv.slice(2);
  const names = readdirSync(join(root, 'tests/bench'))
    .filter((file) => file.endsWith('.ts'))
    .map((file) => file.slice(0, -3))
    .filter((name) => asked.length === 0 || asked.includes(name));
  mkdirSync(folder, { recursive: true });
  await build({
    absWorkingDir: root,
    entryPoints: names.map((name) => `tests/bench/${name}.ts`),
    outdir: folder,
    outExtension: { '.js': '.mjs' },
    bundle: true,
    splitting: true,
    format: 'esm',
    platform: 'node',
    target: 'node20',
    packages: 'external',
    // Benches find the project's files from their own place, so that place is kept.
    define: { 'import.meta.url': JSON.stringify(pathToFileURL(join(root, 'tests/bench/bench.ts')).href) },
  });

  const failed = [];
  for (const name of names) {
    console.log(`\n${name}`);
    const { default: bench } = await import(pathToFileURL(join(folder, `${name}.mjs`)).href);
    try {
      print(await bench());
    } catch (error) {
      console.error(`  failed: ${error.message}`);
      failed.push(name);
    }
  }
  if (failed.length > 0) {
    console.error(`\nFailed: ${failed.join(', ')}`);
    process.exitCode = 1;
  }
  rmSync(folder, { recursive: true, force: true });
});
// Connections to browsers, also to those of a bench that failed, would keep this process.
process.exit();
