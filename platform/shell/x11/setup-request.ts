/*
 * Builds the first packet that a client sends to an X server, with the cookie found in the user's
 * Xauthority file if there is one.
 */
import { readFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { padded } from './packets';

const MAGIC_COOKIE = 'MIT-MAGIC-COOKIE-1';

/** This user's Xauthority cookie for the display; empty where the server needs none. */
async function readCookie(display: string): Promise<Buffer> {
  const path = process.env.XAUTHORITY ?? join(homedir(), '.Xauthority');
  const file = await readFile(path).catch(() => Buffer.alloc(0));
  let at = 0;
  const field = () => {
    const start = at + 2;
    at = start + file.readUInt16BE(at);
    return file.subarray(start, at);
  };
  // An entry is a two-byte family, then address, display number, name and data, each after its
  // big-endian length. An empty number fits every display; the first match wins.
  while (at + 2 < file.length) {
    at += 2;
    field();
    const [number, name, data] = [field().toString(), field().toString(), field()];
    if (name === MAGIC_COOKIE && (number === display || number === '')) return data;
  }
  return Buffer.alloc(0);
}

/** The connection setup request. */
export async function setupRequestFor(display: string): Promise<Buffer> {
  const cookie = await readCookie(display).catch(() => Buffer.alloc(0));
  const name = Buffer.from(cookie.length ? MAGIC_COOKIE : '');
  // A cookie of 16 bytes gives 12 + 20 + 16 = 48, as the name's 18 bytes are padded to 20.
  const bytes = Buffer.alloc(12 + padded(name.length) + padded(cookie.length));
  bytes.write('l');
  bytes.writeUInt16LE(11, 2);
  bytes.writeUInt16LE(name.length, 6);
  bytes.writeUInt16LE(cookie.length, 8);
  name.copy(bytes, 12);
  cookie.copy(bytes, 12 + padded(name.length));
  return bytes;
}
