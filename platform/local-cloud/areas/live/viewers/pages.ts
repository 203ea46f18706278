/*
 * Serves the viewers' page, its built files and the sample stream. The handler tries these three
 * kinds of address in turn, and returns true once it has answered or false to leave the request to
 * others. The page and its files come from the folder `viewerPage`, while the lives in the world
 * decide which pages and streams exist.
 */
import { readFile } from 'node:fs/promises';
import { extname, join } from 'node:path';
import { VIEWER_FILES_PATH } from '../../../../viewer/wire';
import type { CloudServices, RawHandler } from '../../../contract';
import { sendFile } from '../../../http/file';
import { sendBody, sendPage } from '../../../http/page';
import { samplePath } from '../../../samples';
import { find } from '../../../world/find';

/**
 * Scripts must be files of this origin, though WebAssembly may be compiled; pictures and media may
 * come from any host. An inline script added to the page would not run.
 */
const POLICY =
  "default-src 'self'; img-src * data: blob:; media-src * blob:; style-src 'self' 'unsafe-inline'; script-src 'self' 'wasm-unsafe-eval'; worker-src 'self' blob:; connect-src 'self' ws: blob: data:";
/**
 * Without slashes a name cannot lead into another folder.
 */
const FILE_NAME = /^[\w.-]+$/;
/** Only of the page's own files: what users upload never runs. */
const FILE_TYPES: Record<string, string> = {
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.woff2': 'font/woff2',
};
const NOT_BUILT = '<p>这个页面还没有构建，请先运行 npm run build。</p>';

/** The viewers' page of each live with its files, and the sample stream. */
export function viewerPages({ world, viewerPage }: CloudServices): RawHandler {
  // No folder and an unreadable file both give undefined, so callers need just one check.
  const readBuilt = (name: string) =>
    viewerPage ? readFile(join(viewerPage, name)).catch(() => undefined) : Promise.resolve(undefined);

  return async (request, response, { pathname }) => {
    const [, aliveId] = /^\/v2\/course\/alive\/(\w+)$/.exec(pathname) ?? [];
    const live = find(world.data.lives, aliveId);
    if (live) {
      const page = await readBuilt('index.html');
      if (!page) sendPage(response, live.title, NOT_BUILT, '', 503);
      else {
        response.setHeader('Content-Security-Policy', POLICY);
        // Browsers ask again before they reuse the page, so a new build is noticed at once.
        response.setHeader('Cache-Control', 'no-cache');
        sendBody(response, 'text/html; charset=utf-8', page);
      }
      return true;
    }

    if (pathname.startsWith(VIEWER_FILES_PATH)) {
      const name = pathname.slice(VIEWER_FILES_PATH.length);
      // An extension that is not listed, such as .html, gives undefined, so index.html is not
      // served from this path.
      const type = FILE_TYPES[extname(name)];
      const file = type && FILE_NAME.test(name) ? await readBuilt(name) : undefined;
      if (!type || !file) return false;
      // Kept for 31536000 seconds, which is 365 days, without asking again: changed content
      // therefore needs a new file name.
      response.setHeader('Cache-Control', 'max-age=31536000, immutable');
      sendBody(response, type, file);
      return true;
    }

    // '/live/live_123.m3u8' gives the room '123'. Both extensions get the same MP4 sample, and
    // only while a live in that room has state 1. Another address gives undefined and ends in
    // false.
    const [, roomId] = /^\/live\/live_(\d+)\.(?:m3u8|mp4)$/.exec(pathname) ?? [];
    const isOnAir = Object.values(world.data.lives).some(
      (entry) => entry.room_id === roomId && entry.state === 1,
    );
    if (!isOnAir) return false;
    await sendFile(request, response, samplePath('lesson.mp4'), 'video/mp4');
    return true;
  };
}
