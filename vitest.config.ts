import { fileURLToPath } from 'node:url';
import { mergeConfig } from 'vite';
import { defineConfig } from 'vitest/config';
import viteConfig from './vite.config';

export default mergeConfig(
  viteConfig,
  defineConfig({
    root: fileURLToPath(new URL('.', import.meta.url)),
    test: {
      include: ['{main-process,src,platform,scripts,tests}/**/*.test.ts'],
      environment: 'node',
      testTimeout: 30_000,
    },
  }),
);
