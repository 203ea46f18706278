import { basename } from 'node:path';
import type { Plugin, Rollup } from 'vite';
import * as en from './en';
import * as zh from './zh';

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

/**
 * Build plugin: emits an English HTML of each page below `en/`, and the texts as deferred scripts in each
 * HTML. The browser loads them in parallel with the page's scripts and runs them first, so `t` is synchronous.
 * The texts of classes and lives are left out where no script of the page names a key of theirs.
 */
export const textFiles: Plugin = {
  name: 'text-files',
  enforce: 'post',
  generateBundle(_options, bundle) {
    const addTable = (name: string, table: object) => {
      const source = `globalThis.pageTexts=Object.assign(globalThis.pageTexts??{},${JSON.stringify(table)})`;
      const file = this.getFileName(this.emitFile({ type: 'asset', name: `${name}.js`, source }));
      const keys = Object.entries(table).map(([key, text]) =>
        typeof text === 'string' ? `${key}\\b` : `${key}\\.`,
      );
      const anyKey = new RegExp(`(?<![\\w.])(${keys.join('|')})`);
      const isNamed = ({ code }: Rollup.OutputChunk) => name.startsWith('general') || anyKey.test(code);
      return { isNamed, tag: `<script defer src="/${file}"></script>\n    ` };
    };
    const addLanguage = (language: string, { general, classroom, live }: Record<string, object>) =>
      Object.entries({ general, classroom, live }).map(([name, table]) =>
        addTable(`${name}-${language}`, table),
      );
    const chinese = addLanguage('zh', zh);
    const english = addLanguage('en', en);

    for (const page of Object.values(bundle)) {
      if (page.type !== 'chunk' || !page.facadeModuleId?.endsWith('.html')) continue;
      const scripts = scriptsOf(page, bundle);
      const fileName = basename(page.facadeModuleId);
      const html = bundle[fileName] as Rollup.OutputAsset;
      const source = String(html.source);
      const withTexts = (tables: typeof chinese) => {
        const needed = tables.filter(({ isNamed }) => scripts.some(isNamed));
        return source.replace('<script type="module"', `${needed.map(({ tag }) => tag).join('')}$&`);
      };
      html.source = withTexts(chinese);
      const englishPage = withTexts(english).replace(/<html lang="[^"]*"/, '<html lang="en"');
      this.emitFile({ type: 'asset', fileName: `en/${fileName}`, source: englishPage });
    }
  },
};
