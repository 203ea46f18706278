import { once } from 'node:events';
import { createServer } from 'node:net';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { root } from './tools.mjs';

/** `--watch`: Vite serves the pages from their sources and replaces what changes in the open windows. */

async function freePort() {
  const server = createServer().listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address();
  server.close();
  return port;
}

/** The HTML stands at other addresses than its folder: `/en/entrance.html`, `/v2/course/alive/live_1`. */
const addresses = {
  name: 'addresses',
  transformIndexHtml: {
    order: 'pre',
    handler(html, { originalUrl }) {
      const page = html
        .replaceAll('="./', '="/')
        .replaceAll('="../../static/', `="/@fs/${join(root, 'static')}/`);
      return originalUrl.startsWith('/en/') ? page.replace(/<html lang="[^"]*"/, '<html lang="en"') : page;
    },
  },
  configureServer({ middlewares }) {
    middlewares.use((request, _response, next) => {
      request.url = request.url.replace(/^\/en\/(?=\w+\.html)/, '/');
      next();
    });
  },
};

async function serve(configFile) {
  const { createServer: createPageServer, loadConfigFromFile, mergeConfig } = await import('vite');
  const port = await freePort();
  const environment = { command: 'serve', mode: 'development' };
  const { config } = await loadConfigFromFile(environment, join(root, configFile));
  const watched = {
    // Vite starts anew when a file changes that its configuration imports, and the pages' one imports all texts.
    configFile: false,
    cacheDir: join(root, '.cache', 'vite', configFile),
    logLevel: 'warn',
    plugins: [addresses],
    server: { host: '127.0.0.1', port, strictPort: true, hmr: { host: '127.0.0.1', clientPort: port } },
  };
  const server = await createPageServer(mergeConfig(config, watched));
  await server.listen();
  return port;
}

/** Programs that are started from then on get their pages from here. */
export async function watch() {
  const [pages, viewerPage] = await Promise.all(
    ['vite.config.ts', 'platform/viewer/vite.config.ts'].map(serve),
  );
  process.env.WATCHED_PAGES = JSON.stringify({ pages, viewerPage });
  const forwarding = pathToFileURL(join(root, 'scripts', 'forward-pages.mjs'));
  process.env.NODE_OPTIONS = `${process.env.NODE_OPTIONS ?? ''} --import=${forwarding}`;
}
