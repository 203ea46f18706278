/*
 * Sends a file from disk, whole or as one byte range, and derives media types from file
 * extensions. The file's size is read first, since the range, the length and a possible 416 depend
 * on it; all headers must be set before writeHead, and only then are bytes streamed. If the file
 * cannot be examined, sendFile rejects before it has touched the response, so the caller can still
 * answer.
 */
import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { extname } from 'node:path';
import { pipeline } from 'node:stream/promises';

const MEDIA_TYPES: Record<string, string> = {
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.jfif': 'image/jpeg',
  '.png': 'image/png',
  '.gif': 'image/gif',
  '.bmp': 'image/bmp',
  '.webp': 'image/webp',
  '.svg': 'image/svg+xml',
  '.mp4': 'video/mp4',
  '.webm': 'video/webm',
  '.mov': 'video/quicktime',
  '.mp3': 'audio/mpeg',
  '.wav': 'audio/wav',
  '.m4a': 'audio/mp4',
  '.ogg': 'audio/ogg',
  '.pdf': 'application/pdf',
  '.zip': 'application/zip',
  '.doc': 'application/msword',
  '.docx': 'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
  '.ppt': 'application/vnd.ms-powerpoint',
  '.pptx': 'application/vnd.openxmlformats-officedocument.presentationml.presentation',
  '.xls': 'application/vnd.ms-excel',
  '.xlsx': 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
  '.html': 'text/html; charset=utf-8',
  '.txt': 'text/plain; charset=utf-8',
  '.csv': 'text/csv; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.m3u8': 'application/vnd.apple.mpegurl',
};

/**
 * Case does not matter: "Photo.JPG" gives image/jpeg. Unknown or absent extensions count as plain
 * bytes.
 */
export const mediaType = (name: string) =>
  MEDIA_TYPES[extname(name).toLowerCase()] ?? 'application/octet-stream';

/** First and last byte that a Range header asks for; undefined = all, null = outside the file. */
function readRange(header: string | undefined, size: number): [number, number] | null | undefined {
  // Several ranges at once, or units other than bytes, do not match and so get the whole file.
  const [, from = '', to = ''] = /^bytes=(\d*)-(\d*)$/.exec(header ?? '') ?? [];
  if (!from && !to) return undefined;
  // Without a start, the number counts from the end: of 1000 bytes, "bytes=-200" gives 800 to 999,
  // and "bytes=-5000" starts at 0.
  const first = from ? Number(from) : Math.max(0, size - Number(to));
  // An end past the file is cut: "bytes=900-2000" of 1000 bytes gives 900 to 999, while
  // "bytes=1000-" gives null.
  const last = from && to ? Math.min(Number(to), size - 1) : size - 1;
  return first <= last && first < size ? [first, last] : null;
}

/** Sends a file with range support. Markup gets a sandbox policy, since users can upload it. */
export async function sendFile(
  request: IncomingMessage,
  response: ServerResponse,
  path: string,
  type: string,
): Promise<void> {
  const { size, mtime } = await stat(path);
  const range = readRange(request.headers.range, size);
  response.setHeader('Content-Type', type);
  response.setHeader('X-Content-Type-Options', 'nosniff');
  response.setHeader('Accept-Ranges', 'bytes');
  response.setHeader('Last-Modified', mtime.toUTCString());
  // The pattern also matches the newer Office types, whose names contain "openxmlformats".
  if (/html|svg|xml/.test(type)) {
    response.setHeader(
      'Content-Security-Policy',
      "sandbox; default-src 'none'; style-src 'unsafe-inline'; img-src data:",
    );
  }
  if (range === null) {
    response.writeHead(416, { 'Content-Range': `bytes */${size}` }).end();
    return;
  }
  const [first, last] = range ?? [0, size - 1];
  response.setHeader('Content-Length', last - first + 1);
  if (range) response.setHeader('Content-Range', `bytes ${first}-${last}/${size}`);
  response.writeHead(range ? 206 : 200);
  // An empty file has last = -1, which gives the right length 0 but is no valid end for a read
  // stream, so it must stop here.
  if (request.method === 'HEAD' || size === 0) {
    response.end();
    return;
  }
  // Players abort requests when they seek; that is no error.
  await pipeline(createReadStream(path, { start: first, end: last }), response).catch(() =>
    response.destroy(),
  );
}
