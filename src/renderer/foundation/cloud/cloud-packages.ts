import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { basename } from 'node:path';
import type { Plugin } from 'vite';

const PREFIX = '\0cloud-package:';

function readPackage(source: string): string | undefined {
  try {
    return readFileSync(createRequire(import.meta.url).resolve(source), 'utf8');
  } catch {
    return undefined;
  }
}

/**
 * The clouds' SDKs are built already and larger than all pages together, so they stand in the build as they are.
 * Without a package that npm could not install the build succeeds; only a client that is set up for its cloud
 * fails.
 */
export const cloudPackages = (names: string[]): Plugin => ({
  name: 'cloud-packages',
  apply: 'build',
  enforce: 'pre',
  resolveId(source) {
    const isOne = names.some((name) => `${source}/`.startsWith(`${name}/`));
    return isOne ? PREFIX + source : null;
  },
  load(id) {
    if (!id.startsWith(PREFIX)) return null;
    const source = id.slice(PREFIX.length);
    const script = readPackage(source);
    if (script === undefined) {
      const message = `The chosen cloud needs the package "${source}", which is not installed`;
      return `throw new Error(${JSON.stringify(message)}); export default undefined;`;
    }
    const file = this.emitFile({
      type: 'asset',
      name: `${basename(source, '.js')}.js`,
      source: `const module = { exports: {} }, { exports } = module;\n${script}\nexport default module.exports;`,
    });
    return `const sdk = await import(/* @vite-ignore */ import.meta.ROLLUP_FILE_URL_${file}); export default sdk.default;`;
  },
});
