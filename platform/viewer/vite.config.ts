import { fileURLToPath } from 'node:url';
import vue from '@vitejs/plugin-vue';
import { defineConfig, type Plugin } from 'vite';
import { VIEWER_FILES_PATH } from './wire';

const folder = (path: string) => fileURLToPath(new URL(path, import.meta.url));

/** Backgrounds and beauty are the teachers'; their models are larger than all the rest. */
const withoutEffects: Plugin = {
  name: 'without-effects',
  enforce: 'pre',
  resolveId: (source) => (/^@(litertjs|mediapipe)\//.test(source) ? '\0no-effect' : null),
  load: (id) => (id === '\0no-effect' ? 'export default ""' : null),
};

/** Built apart from the client's pages: the platform serves it, to any browser. */
export default defineConfig({
  root: folder('.'),
  base: VIEWER_FILES_PATH,
  publicDir: false,
  plugins: [vue(), withoutEffects],
  define: { __VUE_OPTIONS_API__: false, __VUE_PROD_DEVTOOLS__: false },
  resolve: {
    alias: {
      '@common': folder('../../src/common'),
      '@foundation': folder('../../src/renderer/foundation'),
      '@platform': folder('..'),
    },
  },
  worker: { format: 'es' },
  build: {
    outDir: folder(`../../${process.env.DIST || 'dist'}/viewer`),
    assetsDir: '',
    emptyOutDir: true,
    target: 'chrome120',
    reportCompressedSize: false,
    chunkSizeWarningLimit: 2000,
  },
});
