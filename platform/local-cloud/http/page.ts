/*
 * Writes small HTML pages and other short bodies, and picks their language. sendPage sets its
 * policy header, builds the markup and hands it to sendBody, which writes the head and ends the
 * response, so callers must set headers of their own before. Of the texts given to sendPage only
 * the title is escaped; body and style go in as they are, so user text in them must pass through
 * escapeMarkup first.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';

/**
 * Quotes are replaced too, so the result also fits into quoted attributes; "<" becomes "&#60;".
 */
export const escapeMarkup = (text: string) =>
  text.replace(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`);

export type PageLanguage = 'zh' | 'en';

/** The client names its language in the address; others get their browser's. */
export function pageLanguage({ headers }: IncomingMessage, { searchParams }: URL): PageLanguage {
  const wanted = searchParams.get('language') ?? headers['accept-language'] ?? '';
  // Any other language that starts with a letter counts as English: "fr-FR" gives en, while
  // "zh-CN", "*" and an empty text give zh.
  return /^(?!zh|cn)[a-z]/i.test(wanted) ? 'en' : 'zh';
}

export function sendBody(response: ServerResponse, type: string, body: string | Buffer, status = 200): void {
  const bytes = Buffer.from(body);
  response.writeHead(status, {
    'Content-Type': type,
    'Content-Length': bytes.length,
    'X-Content-Type-Options': 'nosniff',
  });
  response.end(bytes);
}

/** A small page of the platform's own: no outside sources, scripts only from its own text. */
export function sendPage(
  response: ServerResponse,
  title: string,
  body: string,
  style = '',
  status = 200,
  language: PageLanguage = 'zh',
): void {
  response.setHeader(
    'Content-Security-Policy',
    "default-src 'none'; img-src 'self' data: blob:; media-src 'self'; style-src 'unsafe-inline'; script-src 'unsafe-inline'; connect-src 'self'; form-action 'self'",
  );
  const page = `<!doctype html><html lang="${language}"><meta charset="utf-8">
<meta name="viewport" content="width=device-width"><link rel="icon" href="data:,"><title>${escapeMarkup(title)}</title>
<style>*{box-sizing:border-box}body{margin:0;font:14px/1.6 "PingFang SC","Microsoft YaHei","Noto Sans CJK SC",system-ui,sans-serif;color:#1f2533;background:#fff}
button{font:inherit;border:0;border-radius:6px;background:#1f63ee;color:#fff;cursor:pointer;padding:6px 16px}
button:hover{background:#1552d2}button:focus-visible{outline:2px solid #1f63ee;outline-offset:2px}${style}</style>
<body>${body}</body></html>`;
  sendBody(response, 'text/html; charset=utf-8', page, status);
}
