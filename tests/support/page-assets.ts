import { relative } from 'node:path';
import { build, type Plugin } from 'esbuild';

/** Files that pages fetch at run time stand below this path of the test server. */
export const PROJECT_PATH = '/project/';

/** The two kinds of asset import that the pages' own build knows: `?worker` and `?url`. */
export function pageAssets(root: string): Plugin {
  return {
    name: 'page-assets',
    setup(builder) {
      builder.onResolve({ filter: /\?(worker|url)$/ }, async ({ path, resolveDir }) => {
        const [file = '', namespace] = path.split('?');
        const found = await builder.resolve(file, { resolveDir, kind: 'import-statement' });
        return found.errors.length ? { errors: found.errors } : { path: found.path, namespace };
      });
      builder.onLoad({ filter: /.*/, namespace: 'url' }, ({ path }) => {
        const address = JSON.stringify(PROJECT_PATH + relative(root, path));
        return { contents: `export default new URL(${address}, location.href).href` };
      });
      builder.onLoad({ filter: /.*/, namespace: 'worker' }, async ({ path }) => {
        const { plugins: _own, ...options } = builder.initialOptions;
        const result = await build({
          ...options,
          entryPoints: [path],
          globalName: undefined,
          external: ['node:*'],
        });
        const text = JSON.stringify(result.outputFiles?.[0]?.text);
        return {
          contents: `const script = URL.createObjectURL(new Blob([${text}], { type: 'text/javascript' }));
            export default class extends Worker { constructor() { super(script); } }`,
        };
      });
    },
  };
}
