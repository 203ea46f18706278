import { basename } from 'node:path';
import type { ConfigEnv, Plugin, Rollup, UserConfig } from 'vite';
import en from './en';
import zh from './zh';
import labels from './zh/labels';

const TABLES = { zh, en };
const WORD = /(?<![\w.])\w+/g;

/** All chunks that a page can load, lazy ones included. */
function scriptsOf(page: Rollup.OutputChunk, bundle: Rollup.OutputBundle): Rollup.OutputChunk[] {
  const found = new Set([page]);
  for (const { imports, dynamicImports } of found) {
    for (const name of [...imports, ...dynamicImports]) {
      const chunk = bundle[name];
      if (chunk?.type === 'chunk') found.add(chunk);
    }
  }
  return [...found];
}

/** Tests build views as one script, which nothing gives texts. */
const buildsPages = ({ build }: UserConfig, { command }: ConfigEnv) => command === 'build' && !build?.lib;

/**
 * Gives each built page the texts that its scripts name, and the labels, which servers name. They are a deferred
 * script in its HTML: the browser loads it in parallel with the page's scripts and runs it first, so `t` is
 * synchronous. Each page has an English HTML below `en/`.
 */
const textFiles: Plugin = {
  name: 'text-files',
  apply: buildsPages,
  enforce: 'post',
  generateBundle(_options, bundle) {
    const wordsOf = new Map<Rollup.OutputChunk, string[]>();
    for (const file of Object.values(bundle)) {
      if (file.type === 'chunk') wordsOf.set(file, file.code.match(WORD) ?? []);
    }

    const unnamed = new Set(Object.keys(zh));
    for (const page of Object.values(bundle)) {
      if (page.type !== 'chunk' || !page.facadeModuleId?.endsWith('.html')) continue;
      const fileName = basename(page.facadeModuleId);
      const html = bundle[fileName] as Rollup.OutputAsset;
      const source = String(html.source);
      const named = new Set(scriptsOf(page, bundle).flatMap((script) => wordsOf.get(script)!));
      for (const key of named) unnamed.delete(key);
      const withTexts = (language: keyof typeof TABLES) => {
        const texts = Object.entries(TABLES[language]).filter(
          ([key]) => named.has(key) || Object.hasOwn(labels, key),
        );
        const script = `globalThis.pageTexts=${JSON.stringify(Object.fromEntries(texts))}`;
        const name = `${basename(fileName, '.html')}-${language}.js`;
        const file = this.getFileName(this.emitFile({ type: 'asset', name, source: script }));
        return source.replace('<script type="module"', `<script defer src="/${file}"></script>\n    $&`);
      };
      html.source = withTexts('zh');
      const englishPage = withTexts('en').replace(/<html lang="[^"]*"/, '<html lang="en"');
      this.emitFile({ type: 'asset', fileName: `en/${fileName}`, source: englishPage });
    }
    const lost = [...unnamed].filter((key) => !Object.hasOwn(labels, key));
    // Pages that tests build name few texts.
    if (lost.length > 0 && 'entrance.html' in bundle) {
      this.error(
        `No page names these texts: ${lost.join(', ')}. Write their keys out, or move them to spare.ts.`,
      );
    }
  },
};

/**
 * In tests and with `--watch` pages aren't built and have no such script: there the module itself holds all texts.
 */
const allTexts: Plugin = {
  name: 'all-texts',
  apply: (config, env) => !buildsPages(config, env),
  transform: (_code, id) =>
    id.endsWith('/foundation/language/page-texts.ts')
      ? `import en from './en';
         import zh from './zh';
         export default globalThis.document?.documentElement?.lang === 'en' ? en : zh;`
      : null,
};

export const pageTexts = [textFiles, allTexts];
