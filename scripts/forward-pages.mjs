import { request, Server } from 'node:http';

/**
 * Loaded before the client and the platform by `--watch`: their servers pass on to Vite what they would read from the
 * built pages. The programs know nothing of it, so what is shipped has no such way.
 */

const { pages, viewerPage } = JSON.parse(process.env.WATCHED_PAGES);

function sourceOf({ headers, url }) {
  if (headers.host === 'app.localhost')
    return url.startsWith('/shell/') ? undefined : { port: pages, path: url };
  if (/^\/v2\/course\/alive\/\w+(\?|$)/.test(url)) {
    return { port: viewerPage, path: '/local/viewer-page/index.html' };
  }
  return url.startsWith('/local/viewer-page/') ? { port: viewerPage, path: url } : undefined;
}

const { emit } = Server.prototype;
Server.prototype.emit = function (name, incoming, response) {
  const source = name === 'request' && sourceOf(incoming);
  if (!source) return emit.apply(this, arguments);
  const { method, headers } = incoming;
  request({ host: '127.0.0.1', ...source, method, headers }, (answer) => {
    response.writeHead(answer.statusCode, answer.headers);
    answer.pipe(response);
  })
    .on('error', () => response.destroy())
    .end();
  return true;
};
