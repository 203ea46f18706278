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
      // Long timeouts, since many browsers start at once on a busy machine; they cost time only when a test fails.
      testTimeout: 60_000,
      hookTimeout: 60_000,
      expect: { poll: { timeout: 20_000 } },
      maxWorkers: '50%',
      globalSetup: ['tests/support/browser.ts'],
      setupFiles: ['tests/support/patience.ts'],
      // From Node 25 on its own storage would hide that of the tests' pages.
      execArgv: Number.parseInt(process.versions.node) >= 25 ? ['--no-webstorage'] : [],
    },
  }),
);
