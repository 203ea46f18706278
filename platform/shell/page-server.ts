/*
 * Answers the HTTP requests of the client's browser for pages, files and blocking calls. A request
 * must first pass the check of its headers; then it is matched against the call address, the
 * waiting entries, the pages held in memory, and at last files on disk. Entries hold a window's
 * first request open until its page is named, then redirect it. A file is sent only after its real
 * path was found inside an allowed folder, whole or as one byte range.
 */
import { randomBytes } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { realpath, stat } from 'node:fs/promises';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import { extname, join, relative, isAbsolute, sep } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { ShellPolicy } from './contract';
import { PAGE_HOST, PAGE_ORIGIN, type PagePort } from './browser/page-port';

/**
 * Files with other extensions go out as application/octet-stream, and "nosniff" keeps the browser
 * from guessing a type.
 */
const TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.ico': 'image/x-icon',
  '.mp3': 'audio/mpeg',
  '.mp4': 'video/mp4',
  '.wasm': 'application/wasm',
  '.woff2': 'font/woff2',
};

interface PageServerOptions {
  pagesFolder: string;
  /**
   * A request for a local file must carry this value as its "key" parameter.
   */
  fileKey: string;
  policy: Pick<ShellPolicy, 'readableFolders' | 'contentPolicy'>;
  /** Answers a page's blocking request; undefined refuses it. */
  call(token: string, body: string): Promise<string | undefined>;
}

export interface Entry {
  address: string;
  /** Redirects the window to its page, now or when its first request arrives. */
  answer(page: string): void;
}

/** Serves the client's own pages to the client's own browser, and nobody else. */
export class PageServer {
  /**
   * From path to the promise of its page. An entry stays after its answer, so a repeated request
   * gets the same redirect.
   */
  private readonly entries = new Map<string, Promise<string>>();
  /** Asked for by the browser's first window. */
  readonly start: Entry;
  private readonly server: Server;
  /**
   * Keys have no leading slash, as addPage returns them; the lookup cuts it off the requested
   * path.
   */
  private readonly ownPages = new Map<string, string | Buffer>();
  private lastPage = 0;

  constructor(
    private readonly port: PagePort,
    private readonly options: PageServerOptions,
  ) {
    // Must exist before the early connections are handed in below, or the first window's request
    // would find no entry and get a 404.
    this.start = this.addEntry(port.startPath);
    this.server = createServer((request, response) => {
      this.answer(request, response).catch(() => {
        // Once headers are out the status can no longer change, so the response is merely ended.
        if (!response.headersSent) response.writeHead(500);
        response.end();
      });
    });
    // No keep-alive timeout: a blocking request must not hit a connection that is being closed.
    this.server.keepAliveTimeout = 0;
    // Connections that arrived before this server existed are fed to it as its own, so their
    // requests are answered like later ones.
    const { listening, early } = port.handOver();
    this.server.listen(listening);
    for (const socket of early) this.server.emit('connection', socket);
  }

  get mark(): string {
    return this.port.mark;
  }

  /**
   * For windows that the browser opens with an address: they wait for their page until they have been
   * prepared.
   */
  addEntry(path = `${this.port.startPath}-${randomBytes(16).toString('hex')}`): Entry {
    // A promise runs its executor at once, so answer is set before it is returned. Only its first
    // call counts.
    let answer!: Entry['answer'];
    this.entries.set(path, new Promise((done) => (answer = done)));
    return { address: PAGE_ORIGIN + path, answer };
  }

  /** A page, or a picture's bytes, that stands in no folder; gives its path. */
  addPage(content: string | Buffer, name = `page-${++this.lastPage}`): string {
    // Without a name the paths count up: shell/page-1, shell/page-2.
    const path = `shell/${name}`;
    this.ownPages.set(path, content);
    return path;
  }

  removePage(path: string): void {
    this.ownPages.delete(path);
  }

  close(): void {
    this.server.close();
    // Ends open connections too, among them requests still waiting for an entry's answer, which
    // would otherwise keep the server from closing.
    this.server.closeAllConnections();
  }

  private async answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    if (!isOwnRequest(request)) return refuse(response, 403);
    // The request holds just a path, so the origin serves as base. Parsing also resolves "." and
    // ".." segments, but leaves an encoded slash for insideFolder to deal with.
    const url = new URL(request.url ?? '/', PAGE_ORIGIN);
    // Stands before the check of the method, since calls come by POST.
    if (url.pathname === '/shell/call') return this.answerCall(request, response);
    if (request.method !== 'GET' && request.method !== 'HEAD') return refuse(response, 405);
    const entry = this.entries.get(url.pathname);
    if (entry) {
      // Waits here, with nothing sent yet, until the entry is answered.
      response.writeHead(302, { location: `/${await entry}` });
      response.end();
      return;
    }
    const ownPage = this.ownPages.get(url.pathname.slice(1));
    if (ownPage !== undefined) {
      // Text is taken for HTML; a Buffer goes out without a more exact type.
      const type = typeof ownPage === 'string' ? TYPES['.html'] : 'application/octet-stream';
      response.writeHead(200, { 'content-type': type, 'cache-control': 'no-store' });
      response.end(ownPage);
      return;
    }
    const path =
      url.pathname === '/shell/file'
        ? await this.localFile(url.searchParams)
        : await insideFolder([this.options.pagesFolder], pagePath(this.options.pagesFolder, url.pathname));
    // A missing file, a wrong key and a path outside the folders all look the same to the asker.
    if (!path) return refuse(response, 404);
    // Not for scripts: they are cached, and the policy holds the server addresses of this run.
    if (extname(path) === '.html') {
      // Headers set here and below are merged with those that sendFile writes later.
      response.setHeader('content-security-policy', this.options.policy.contentPolicy());
    }
    // Built files have a content hash in their name, so they are cached for good, compiled code included.
    const isBuilt = url.pathname.startsWith('/assets/');
    response.setHeader('cache-control', isBuilt ? 'max-age=31536000, immutable' : 'no-cache');
    await sendFile(request, response, path);
  }

  private async answerCall(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const token = request.headers['x-shell-token'];
    if (request.method !== 'POST' || typeof token !== 'string') return refuse(response, 403);
    const pieces: Buffer[] = [];
    for await (const piece of request) pieces.push(piece);
    // Joined before decoding, because a character of several bytes may be split between two
    // pieces.
    const answer = await this.options.call(token, Buffer.concat(pieces).toString('utf8'));
    if (answer === undefined) return refuse(response, 403);
    response.writeHead(200, { 'content-type': 'application/json', 'cache-control': 'no-store' });
    response.end(answer);
  }

  private async localFile(query: URLSearchParams): Promise<string | undefined> {
    if (query.get('key') !== this.options.fileKey) return undefined;
    const named = query.get('path') ?? '';
    // An address that cannot be turned into a path throws, and the constructor's handler answers
    // 500.
    const path = named.startsWith('file:') ? fileURLToPath(named) : named;
    return isAbsolute(path) ? insideFolder(this.options.policy.readableFolders(), path) : undefined;
  }
}

function isOwnRequest({ headers }: IncomingMessage): boolean {
  // Browsers send "none" for a navigation that no page caused, such as a window opened with an
  // address. A request without this header is refused.
  const site = headers['sec-fetch-site'];
  return (
    headers.host === PAGE_HOST &&
    (headers.origin === undefined || headers.origin === PAGE_ORIGIN) &&
    (site === 'same-origin' || site === 'none')
  );
}

function pagePath(folder: string, pathname: string): string {
  try {
    // Decoding can bring in "..", which join then follows out of the folder, so the result must go
    // through insideFolder. Malformed percent signs make decoding throw.
    return join(folder, decodeURIComponent(pathname));
  } catch {
    return '';
  }
}

/** The real path of an existing file when it lies in one of the folders, links followed. */
async function insideFolder(folders: string[], path: string): Promise<string | undefined> {
  const real = await realpath(path).catch(() => undefined);
  if (!real) return undefined;
  for (const folder of folders) {
    // The folder is resolved as well; otherwise a link in its own path would make every file seem
    // to lie outside. A folder that does not exist is passed over.
    const root = await realpath(folder).catch(() => undefined);
    if (!root) continue;
    // From /a/pictures to /a/secret.txt this gives "../secret.txt", which is refused. An empty
    // result is the folder itself. A name such as "..notes" is allowed, hence the test with the
    // separator. Between two Windows drives the result is absolute.
    const below = relative(root, real);
    if (below && below !== '..' && !below.startsWith(`..${sep}`) && !isAbsolute(below)) return real;
  }
  return undefined;
}

async function sendFile(request: IncomingMessage, response: ServerResponse, path: string): Promise<void> {
  const found = await stat(path);
  // Directories inside an allowed folder get this far and are turned away here.
  if (!found.isFile()) return refuse(response, 404);
  const headers: Record<string, string | number> = {
    'content-type': TYPES[extname(path).toLowerCase()] ?? 'application/octet-stream',
    'x-content-type-options': 'nosniff',
    'accept-ranges': 'bytes',
  };
  // Range requests: media elements need them for seeking.
  const range = /^bytes=(\d+)-(\d*)$/.exec(request.headers.range ?? '');
  // Only one range with a given start is understood. Other forms, such as "bytes=-5", do not match
  // and get the whole file with status 200.
  const start = range ? Number(range[1]) : 0;
  // Both ends are inclusive. In a file of 10 bytes "bytes=2-4" gives 3 bytes, and "bytes=5-99" is
  // cut to end at 9.
  const end = range?.[2] ? Math.min(Number(range[2]), found.size - 1) : found.size - 1;
  // Covers a start past the end of the file: "bytes=10-" of 10 bytes has start 10 and end 9.
  if (range && start > end) {
    response.writeHead(416, { 'content-range': `bytes */${found.size}` });
    response.end();
    return;
  }
  headers['content-length'] = end - start + 1;
  if (range) headers['content-range'] = `bytes ${start}-${end}/${found.size}`;
  response.writeHead(range ? 206 : 200, headers);
  // An empty file has end -1, which createReadStream does not accept, so it is finished here with
  // length 0.
  if (request.method === 'HEAD' || found.size === 0) {
    response.end();
    return;
  }
  const file = createReadStream(path, { start, end });
  // The status is already sent, so a read that fails can be shown only by breaking the connection.
  file.on('error', () => response.destroy());
  // pipe does not close its source when the receiver leaves early, as a player does when it seeks;
  // without this the file would stay open.
  response.on('close', () => file.destroy());
  file.pipe(response);
}

function refuse(response: ServerResponse, status: number): void {
  response.writeHead(status);
  response.end();
}
