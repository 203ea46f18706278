import { readdirSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import vue from '@vitejs/plugin-vue';
import { defineConfig } from 'vite';
import { optionalDependencies } from './package.json';
import { cloudPackages } from './src/renderer/foundation/cloud/cloud-packages';
import { pageTexts } from './src/renderer/foundation/language/text-files';

const folder = (path: string) => fileURLToPath(new URL(path, import.meta.url));
const pagesRoot = folder('./src/renderer');

/** Pages that only developers build. */
const DEVELOPER_PAGES = ['uiKit.html'];
const withDeveloperPages = process.env.DEVELOPER_PAGES === '1';

const pages = readdirSync(pagesRoot)
  .filter((name) => name.endsWith('.html') && (withDeveloperPages || !DEVELOPER_PAGES.includes(name)))
  .map((name) => `${pagesRoot}/${name}`);

/** What most pages use, in few files: each costs a new window time, however small it is. */
const SHARED_CHUNKS = {
  vue: /\/node_modules\/(@vue|vue|pinia)\/|plugin-vue/,
  basis:
    /vite\/(preload|modulepreload)|\/src\/common\/|\/foundation\/(bridge|constants|http|language(?!\/(system|..\/live)-notices)|reports|settings)\/|\/foundation\/utilities\/(emitter|form|platform|text)\.ts$/,
  // With all that it needs: a chunk that imports it back would load with every page.
  ui: /\/node_modules\/(lucide|@floating-ui|@vueuse)\/|\/foundation\/(icons|theme|ui\/(controls|countdown|display|loading|overlays|toast))\/|\/foundation\/(page\/page|ui\/(layers|texts|window-event)|utilities\/(latest-only|rate-limits|time))\.ts$/,
};

function sharedChunk(module: string): string | undefined {
  return Object.entries(SHARED_CHUNKS).find(([, modules]) => modules.test(module))?.[0];
}

export default defineConfig({
  root: pagesRoot,
  base: '/',
  publicDir: false,
  plugins: [vue(), pageTexts, cloudPackages(Object.keys(optionalDependencies))],
  // Views are composition functions only.
  define: { __VUE_OPTIONS_API__: false, __VUE_PROD_DEVTOOLS__: false },
  resolve: {
    alias: {
      '@common': folder('./src/common'),
      '@classroom': folder('./src/renderer/classroom'),
      '@foundation': folder('./src/renderer/foundation'),
      '@platform': folder('./platform'),
    },
  },
  worker: { format: 'es' },
  build: {
    outDir: folder(`./${process.env.DIST || 'dist'}/pages`),
    emptyOutDir: true,
    target: 'chrome120',
    reportCompressedSize: false,
    chunkSizeWarningLimit: 2000,
    rollupOptions: {
      input: pages,
      output: {
        onlyExplicitManualChunks: true,
        manualChunks: sharedChunk,
        experimentalMinChunkSize: 5000,
      },
      // What a page doesn't use of the foundation stays out of it, styles included.
      treeshake: { moduleSideEffects: (id) => !/\.vue$|\/foundation\/.*\.ts$/.test(id) },
    },
  },
});
