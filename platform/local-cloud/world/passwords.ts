import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto';
import { promisify } from 'node:util';

const deriveNow = promisify<string, Buffer, number, Buffer>(scrypt);
const KEY_BYTES = 32;

/** One after the other: each keeps one of the few threads busy that write the files, too. */
let last: Promise<unknown> = Promise.resolve();
function derive(...input: Parameters<typeof deriveNow>): Promise<Buffer> {
  const key = last.then(() => deriveNow(...input));
  last = key.catch(() => {});
  return key;
}

/** "<salt>.<hash>", both hexadecimal. */
export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16);
  return `${salt.toString('hex')}.${(await derive(password, salt, KEY_BYTES)).toString('hex')}`;
}

export async function passwordFits(password: string, stored: string): Promise<boolean> {
  const [salt, hash] = stored.split('.');
  if (!salt || !hash) return false;
  const expected = Buffer.from(hash, 'hex');
  return timingSafeEqual(await derive(password, Buffer.from(salt, 'hex'), expected.length), expected);
}
