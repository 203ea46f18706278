import { fileURLToPath } from 'node:url';
import { build, loadConfigFromFile, type InlineConfig, type Rollup } from 'vite';

const root = fileURLToPath(new URL('../..', import.meta.url));

/** Builds as the client's own pages are built, but for what the caller asks. */
export async function buildViews({ build: changes, ...config }: InlineConfig) {
  const loaded = await loadConfigFromFile({ command: 'build', mode: 'production' }, `${root}/vite.config.ts`);
  const { build: usual, ...rest } = loaded!.config;
  const { rollupOptions: _pages, ...options } = usual!;
  return build({
    ...rest,
    configFile: false,
    logLevel: 'warn',
    root,
    ...config,
    build: { ...options, ...changes },
  });
}

/** Like `bundleForPage`, for entries that contain views. Their styles come with the script. */
export async function bundleViews(entry: string, globalName: string): Promise<string> {
  const [built] = (await buildViews({
    define: { 'process.env.NODE_ENV': '"production"' },
    build: { write: false, lib: { entry: `${root}/${entry}`, name: globalName, formats: ['iife'] } },
  })) as Rollup.RollupOutput[];
  const textOf = (file: Rollup.OutputChunk | Rollup.OutputAsset) =>
    file.type === 'chunk' ? file.code : String(file.source);
  const [script = '', ...styles] = built!.output.map(textOf);
  const style = `document.head.append(Object.assign(document.createElement('style'), { textContent: ${JSON.stringify(styles.join(''))} }));`;
  return style + script;
}
