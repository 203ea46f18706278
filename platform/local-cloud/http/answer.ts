import type { IncomingMessage, ServerResponse } from 'node:http';
import { Refusal } from '../contract';
import type { Envelope } from '@common/records';

export const SERVER_FAULT = 199;

/** CORS headers: pages have another origin and send cookies with some reports. */
export function allowOrigin(request: IncomingMessage, response: ServerResponse): void {
  const { origin } = request.headers;
  // On every response, since browsers may reuse a cached picture for a canvas.
  response.setHeader('Access-Control-Allow-Origin', origin ?? '*');
  if (origin) response.setHeader('Access-Control-Allow-Credentials', 'true');
  response.setHeader('Access-Control-Expose-Headers', 'Content-Length, Content-Range, ETag');
  response.setHeader('Vary', 'Origin');
}

export function answerPreflight(request: IncomingMessage, response: ServerResponse): void {
  response.setHeader('Access-Control-Allow-Methods', 'GET, HEAD, POST, PUT, OPTIONS');
  response.setHeader(
    'Access-Control-Allow-Headers',
    request.headers['access-control-request-headers'] ?? 'Content-Type',
  );
  response.setHeader('Access-Control-Max-Age', '600');
  response.writeHead(204).end();
}

export function sendJson(response: ServerResponse, value: unknown, status = 200): void {
  const body = Buffer.from(JSON.stringify(value) ?? 'null');
  response.writeHead(status, {
    'Content-Type': 'application/json; charset=utf-8',
    'Content-Length': body.length,
    'Cache-Control': 'no-store',
  });
  response.end(body);
}

/** HTTP status of a command whose effect may be gone after a restart: clients ask what holds. */
export const NOT_STORED = 507;

export function success(data: unknown): Envelope {
  return { code: 0, msg: 'ok', data: data ?? {} };
}

/** An expected refusal keeps its own code; anything else is a fault of this server. */
export function failure(error: unknown, language: 'zh' | 'en'): Envelope {
  if (error instanceof Refusal) {
    const { code, text, data, bizCode } = error;
    return { code, msg: text[language], data, ...(bizCode === undefined ? {} : { bizCode }) };
  }
  return {
    code: SERVER_FAULT,
    msg: language === 'en' ? 'The server had a problem, please try again' : '服务器开小差了，请稍后再试',
    data: {},
  };
}
