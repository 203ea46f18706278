/*
 * Checks the import rules of the project on its source text, without running or compiling it. The
 * files are listed and searched for imports by regular expressions, and each import that leads
 * into the project becomes a pair of file and target. The tests compare these pairs with the table
 * of layers, or treat them as links and search them for circles. Failures show the offending
 * paths, because the tests compare lists with an empty one.
 */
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
  {
    from: /^platform\/viewer\//,
    allowed:
      /^(src\/common\/|platform\/(viewer|im|av-engine|whiteboard|signalling)\/|platform\/(im|av-engine|whiteboard)$|src\/renderer\/foundation\/((theme|icons|utilities)(\/|$)|language\/system-notices$))/,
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

interface Import {
  source: string;
  /** `eager` ones are run before the file itself; types and what is loaded later are not. */
  kind: 'eager' | 'type' | 'later';
}

/**
 * The names may span lines, but quotes, `=`, `;` and parentheses end the match, so `export const a
 * = 'b'` is not taken for an import. Imports without names, such as `import './shell'`, match too.
 */
const FROM = /^\s*(?:import|export)\b([^'"`;=()]*?)(?:\bfrom\s*)?['"]([^'"]+)['"]/gm;
/**
 * Finds only paths written as a plain string, not those put together at run time.
 */
const LATER = /import\(\s*['"]([^'"]+)['"]/g;

function importsOf(file: string): Import[] {
  const text = readFileSync(join(root, file), 'utf8');
  // True for `import type { A }` and for `{ type A, type B }`. A single name without `type`, as in
  // `{ type A, b }`, makes the import eager.
  const isType = (names: string) =>
    /^\s*type\b/.test(names) || /^\s*\{(\s*type\s[^,}]+,?)+\s*\}\s*$/.test(names);
  return [
    ...[...text.matchAll(FROM)].map(([, names = '', source = '']) => ({
      source,
      kind: isType(names) ? ('type' as const) : ('eager' as const),
    })),
    ...[...text.matchAll(LATER)].map(([, source = '']) => ({ source, kind: 'later' as const })),
  ];
}

/** Path below the project's root, or undefined for packages. Files of `static` belong to everybody. */
function resolveImport(file: string, source: string): string | undefined {
  for (const [alias, folder] of Object.entries(ALIASES)) {
    if (source.startsWith(alias)) return folder + source.slice(alias.length);
  }
  const path = source.startsWith('.') ? normalize(join(dirname(file), source)) : undefined;
  return path?.startsWith('static') ? undefined : path;
}

/**
 * Paths are relative to the root and use forward slashes on every system, as the patterns of
 * `LAYERS` expect.
 */
const files = ['main-process', 'platform', 'src']
  .flatMap((folder) =>
    readdirSync(join(root, folder), { recursive: true, encoding: 'utf8' }).map((file) => join(folder, file)),
  )
  .map((file) => file.replaceAll('\\', '/'))
  // What only tests use may reach everywhere.
  .filter((file) => /\.(ts|vue)$/.test(file) && !/\.test\.ts$|\/testing\//.test(file));

const imports = files.flatMap((file) =>
  importsOf(file).flatMap(({ source, kind }) => {
    const target = resolveImport(file, source);
    return target ? [{ file, target, kind }] : [];
  }),
);

test('imports go downwards only', () => {
  const wrong = imports.filter(({ file, target }) => {
    // A file that no row matches may import anything.
    const layer = LAYERS.find(({ from }) => from.test(file));
    // The folder that `from` captured takes the place of `$1`. For "src/renderer/uiKit/page.ts" it
    // is "uiKit", so the file may import from "src/renderer/uiKit/" but not from
    // "src/renderer/shareRecord/".
    const own = layer?.from.exec(file)?.[1] ?? '';
    return layer && !new RegExp(layer.allowed.source.replaceAll('$1', own)).test(target);
  });
  // Without files there would be no wrong imports either, and the test would pass without having
  // checked anything.
  expect(files.length).toBeGreaterThan(10);
  expect(wrong.map(({ file, target }) => `${file} → ${target}`)).toEqual([]);
});

test('services report by events or by rejecting, and leave it to views to speak to people', () => {
  const speaking = imports.filter(
    ({ file, target }) => /\/services\//.test(file) && target.startsWith('src/renderer/foundation/ui'),
  );
  expect(speaking.map(({ file, target }) => `${file} → ${target}`)).toEqual([]);
});

/** One way from a name back to itself for each that has one, the names in it given once. */
function circlesOf(links: [from: string, to: string][]): string[] {
  const targets = new Map<string, Set<string>>();
  for (const [from, to] of links) {
    // Links of a name to itself are no circles; repeated links merge in the set.
    if (from !== to) targets.set(from, (targets.get(from) ?? new Set()).add(to));
  }
  // Names whose targets have all been followed. Skipping them saves time and keeps a circle from
  // being found again from another start.
  const done = new Set<string>();
  const circles: string[] = [];
  const follow = (name: string, way: string[]) => {
    // Cuts off the way that led to the circle: `name` "b" after the way "a", "b", "c" gives "b → c
    // → b".
    if (way.includes(name)) circles.push([...way.slice(way.indexOf(name)), name].join(' → '));
    if (way.includes(name) || done.has(name)) return;
    for (const target of targets.get(name) ?? []) follow(target, [...way, name]);
    done.add(name);
  };
  for (const name of targets.keys()) follow(name, []);
  return circles;
}

const known = new Set(files);
/**
 * Imports leave out ".ts" and "/index.ts", while links must name real files to meet each other. A
 * target that is not among the files stays as it is.
 */
const fileOf = (target: string) =>
  [target, `${target}.ts`, `${target}/index.ts`].find((path) => known.has(path)) ?? target;

test('no files import each other in a circle', () => {
  // Imports loaded later are left out, but those of types count, although nothing runs for them.
  const links = imports
    .filter(({ kind }) => kind !== 'later')
    .map(({ file, target }): [string, string] => [file, fileOf(target)]);
  expect(circlesOf(links)).toEqual([]);
});

test('no folders of an area import each other in a circle, however deep they lie', () => {
  // The area is the leading part of the path, for example "platform/av-engine/" or
  // "src/renderer/classroom/".
  const areaOf = (path: string) =>
    /^(?:main-process|platform\/[^/]+|src\/common|src\/renderer\/[^/]+)\//.exec(path)?.[0];
  const links = imports
    .filter(({ kind }) => kind !== 'later')
    .flatMap(({ file, target }): [string, string][] => {
      const from = file.split('/');
      const to = fileOf(target).split('/');
      // First depth at which the two paths part. For "src/renderer/classroom/a/b/x.ts" and
      // "src/renderer/classroom/a/c/y.ts" it is 4, which links the folder
      // "src/renderer/classroom/a/b" to "src/renderer/classroom/a/c".
      const fork = from.findIndex((name, depth) => name !== to[depth]);
      // A file that lies beside folders may tie them together.
      const areFolders = fork < from.length - 1 && fork < to.length - 1;
      if (areaOf(file) !== areaOf(target) || !areFolders) return [];
      return [[from.slice(0, fork + 1).join('/'), to.slice(0, fork + 1).join('/')]];
    });
  expect(circlesOf(links)).toEqual([]);
});
