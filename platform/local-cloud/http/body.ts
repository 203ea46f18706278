import type { IncomingMessage } from 'node:http';
import { Refusal, type Fields } from '../contract';
import { decodeFields, textFields } from './form';

export const LARGEST_BODY_BYTES = 16 * 1024 * 1024;
/** More than a message of the longest kind, as a form. Reading the largest body as one takes seconds. */
export const LONGEST_FORM_BYTES = 512 * 1024;
/** More than a list of all members of the largest class. Empty fields take far longer to read than long texts. */
const MOST_FIELDS = 20_000;

/** HTTP status, and code of the refusal. */
export const TOO_LARGE = 413;

export async function readBody(request: IncomingMessage, limit = LARGEST_BODY_BYTES): Promise<Buffer> {
  const chunks: Buffer[] = [];
  let size = 0;
  // Read oversized bodies to the end: a client whose upload is aborted never reads the error.
  for await (const chunk of request as AsyncIterable<Buffer>) {
    size += chunk.length;
    if (size <= limit) chunks.push(chunk);
  }
  if (size <= limit) return Buffer.concat(chunks);
  const megabytes = limit / (1024 * 1024);
  throw new Refusal(TOO_LARGE, {
    zh: `内容不能超过 ${megabytes} MB`,
    en: `More than ${megabytes} MB cannot be sent`,
  });
}

export async function readForm(request: IncomingMessage, body: Buffer): Promise<FormData> {
  const headers = { 'content-type': request.headers['content-type'] ?? '' };
  return new Response(new Uint8Array(body), { headers }).formData();
}

function unreadable(): Refusal {
  return new Refusal(400, { zh: '请求内容无法识别', en: 'The request could not be read' });
}

/** Form, multipart or JSON. A body without a type is read by its first character. */
export async function readFields(request: IncomingMessage, limit = LONGEST_FORM_BYTES): Promise<Fields> {
  const body = await readBody(request, limit);
  if (!body.length) return {};
  const type = request.headers['content-type'] ?? '';
  if (type.startsWith('multipart/')) {
    const form = await readForm(request, body).catch(() => {
      throw unreadable();
    });
    const texts = [...form].filter((entry): entry is [string, string] => typeof entry[1] === 'string');
    return decodeFields(texts);
  }
  const text = body.toString('utf8');
  if (type.includes('json') || /^\s*\{/.test(text)) {
    try {
      const value = textFields(JSON.parse(text));
      if (typeof value === 'object' && !Array.isArray(value)) return value;
    } catch {
      // falls through to the refusal
    }
    throw unreadable();
  }
  if (text.split('&', MOST_FIELDS + 1).length > MOST_FIELDS) throw unreadable();
  return decodeFields(new URLSearchParams(text));
}
