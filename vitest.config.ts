import { fileURLToPath } from 'node:url';
import { mergeConfig } from 'vite';
import { defineConfig } from 'vitest/config';
import viteConfig from './vite.config';

export default mergeConfig(
  viteConfig,
  defineConfig({
    root: fileURLToPath(new URL('.', import.meta.url)),
    // The built HTML brings a page's texts; tests have none and take the Chinese table.
    resolve: { alias: [{ find: /^\.\/page-texts$/, replacement: './zh' }] },
    test: {
      include: ['{main-process,src,platform,scripts,tests}/**/*.test.ts'],
      environment: 'node',
      // Many browsers start at once: a busy machine needs patience, and a healthy one never waits.
      testTimeout: 60_000,
      hookTimeout: 60_000,
      expect: { poll: { timeout: 20_000 } },
      maxWorkers: '50%',
      globalSetup: ['tests/support/browser.ts'],
      setupFiles: ['tests/support/patience.ts'],
    },
  }),
);
