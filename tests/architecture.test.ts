import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join, normalize } from 'node:path';
import { fileURLToPath } from 'node:url';
import { expect, test } from 'vitest';

const root = fileURLToPath(new URL('..', import.meta.url));
const ALIASES: Record<string, string> = {
  '@common/': 'src/common/',
  '@classroom/': 'src/renderer/classroom/',
  '@foundation/': 'src/renderer/foundation/',
  '@platform/': 'platform/',
};

/** First matching row decides: files of `from` may import what `allowed` matches, and themselves. */
const LAYERS: { from: RegExp; allowed: RegExp }[] = [
  { from: /^src\/common\//, allowed: /^src\/common\// },
  {
    from: /^platform\/local-cloud\//,
    allowed: /^(src\/common\/|platform\/local-cloud\/|platform\/[^/]+\/wire$)/,
  },
  {
    from: /^platform\/(im|av-engine|whiteboard)\//,
    allowed: /^(src\/common\/|platform\/$1\/|platform\/(signalling|storage)\/)/,
  },
  { from: /^platform\/([^/]+)\//, allowed: /^(src\/common\/|platform\/$1\/)/ },
  {
    from: /^src\/renderer\/foundation\//,
    allowed: /^(src\/common\/|src\/renderer\/foundation\/|platform\/(?!shell|local-cloud))/,
  },
  {
    from: /^src\/renderer\/classroom\//,
    allowed: /^(src\/common\/|src\/renderer\/(foundation|classroom)\/|platform\/(?!shell|local-cloud))/,
  },
  {
    from: /^src\/renderer\/(bigClass|bigClassSubProcess)\//,
    allowed: /^(src\/common\/|src\/renderer\/(foundation|classroom|$1)\/|platform\/(?!shell|local-cloud))/,
  },
  {
    from: /^src\/renderer\/([^/]+)\//,
    allowed:
      /^(src\/common\/|src\/renderer\/foundation\/|src\/renderer\/$1\/|platform\/(?!shell|local-cloud))/,
  },
  { from: /^main-process\//, allowed: /^(src\/common\/|main-process\/|platform\/(shell|local-cloud)(\/|$))/ },
];

function importsOf(file: string): string[] {
  const text = readFileSync(join(root, file), 'utf8');
  const found = text.matchAll(
    /(?:^|\n)\s*(?:import|export)\b[^'"`;]*?['"]([^'"]+)['"]|import\(\s*['"]([^'"]+)['"]/g,
  );
  return [...found].map((match) => match[1] ?? match[2]!);
}

/** Path below the project's root, or undefined for packages. Files of `static` belong to everybody. */
function resolveImport(file: string, source: string): string | undefined {
  for (const [alias, folder] of Object.entries(ALIASES)) {
    if (source.startsWith(alias)) return folder + source.slice(alias.length);
  }
  const path = source.startsWith('.') ? normalize(join(dirname(file), source)) : undefined;
  return path?.startsWith('static') ? undefined : path;
}

test('imports go downwards only', () => {
  const files = ['main-process', 'platform', 'src']
    .flatMap((folder) =>
      readdirSync(join(root, folder), { recursive: true, encoding: 'utf8' }).map((file) =>
        join(folder, file),
      ),
    )
    .filter((file) => /\.(ts|vue)$/.test(file) && !file.endsWith('.test.ts'))
    .map((file) => file.replaceAll('\\', '/'));

  const wrong: string[] = [];
  for (const file of files) {
    const layer = LAYERS.find(({ from }) => from.test(file));
    if (!layer) continue;
    const own = layer.from.exec(file)?.[1] ?? '';
    const allowed = new RegExp(layer.allowed.source.replaceAll('$1', own));
    for (const source of importsOf(file)) {
      const target = resolveImport(file, source);
      if (target && !allowed.test(target)) wrong.push(`${file} → ${target}`);
    }
  }
  expect(files.length).toBeGreaterThan(10);
  expect(wrong).toEqual([]);
});
