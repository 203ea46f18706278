import type { IncomingMessage } from 'node:http';
import { MIMEType } from 'node:util';
import { Refusal, type Fields } from '../contract';
import { MOST_PARTS, readJson } from '../read-json';
import { decodeFields, textFields } from './form';

export const LARGEST_BODY_BYTES = 16 * 1024 * 1024;
/** More than a message of the longest kind, as a form. Reading the largest body as one takes seconds. */
export const LONGEST_FORM_BYTES = 512 * 1024;
/** Of a multipart form, as reports are. Each costs far more than a field of another form. */
const MOST_FORM_PARTS = 500;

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

function hasManyParts(body: Buffer, type: string): boolean {
  const boundary = `--${new MIMEType(type).params.get('boundary')}`;
  let at = -1;
  for (let count = 0; count <= MOST_FORM_PARTS; count += 1) {
    at = body.indexOf(boundary, at + 1);
    if (at < 0) return false;
  }
  return true;
}

export async function readForm(request: IncomingMessage, body: Buffer): Promise<FormData> {
  const type = request.headers['content-type'] ?? '';
  if (hasManyParts(body, type)) throw new RangeError(`More than ${MOST_FORM_PARTS} parts`);
  return new Response(new Uint8Array(body), { headers: { 'content-type': type } }).formData();
}

async function fieldsOf(request: IncomingMessage, body: Buffer): Promise<Fields> {
  const type = request.headers['content-type'] ?? '';
  if (type.startsWith('multipart/')) {
    const form = await readForm(request, body);
    return decodeFields([...form].filter((entry): entry is [string, string] => typeof entry[1] === 'string'));
  }
  const text = body.toString('utf8');
  if (type.includes('json') || /^\s*\{/.test(text)) {
    const value = textFields(readJson(text));
    if (typeof value === 'object' && !Array.isArray(value)) return value;
    throw new TypeError('No record');
  }
  if (text.split('&', MOST_PARTS + 1).length > MOST_PARTS)
    throw new RangeError(`More than ${MOST_PARTS} fields`);
  return decodeFields(new URLSearchParams(text));
}

/** Form, multipart or JSON. A body without a type is read by its first character. */
export async function readFields(request: IncomingMessage, limit = LONGEST_FORM_BYTES): Promise<Fields> {
  const body = await readBody(request, limit);
  if (!body.length) return {};
  try {
    return await fieldsOf(request, body);
  } catch {
    throw new Refusal(400, { zh: '请求内容无法识别', en: 'The request could not be read' });
  }
}
