/*
 * Issues and checks login signatures of the form "expiry.hex", an HMAC-SHA256 over app, user and
 * expiry. The key is read from the data folder, or made there, and then kept by the closures that
 * sign and check. Nothing is stored per signature, so the key and the clock alone decide.
 */
import { createHash, createHmac, randomBytes, timingSafeEqual } from 'node:crypto';
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { CloudServices, Signatures } from './contract';

const DEFAULT_LIFETIME_SECONDS = 24 * 60 * 60;
const KEY_BYTES = 32;

/** The data folder's key: rooms that are open while the server restarts go on with the signatures that they have. */
export async function openSigningKey(dataFolder: string, log: CloudServices['log']): Promise<Buffer> {
  const path = join(dataFolder, 'signing-key');
  const stored = await readFile(path).catch(() => undefined);
  // A file that is absent or has another length leads to a new key, and older signatures then
  // fail. If the new key cannot be stored, it serves until the restart.
  if (stored?.length === KEY_BYTES) return stored;
  const key = randomBytes(KEY_BYTES);
  await writeFile(path, key, { mode: 0o600 }).catch((error) =>
    log('warn', `The signing key could not be stored: ${error}`),
  );
  return key;
}

/** Login signatures that IM, audio/video and whiteboard all check. */
export function createSignatures(key: Buffer, now: () => number): Signatures {
  // The line breaks keep user "ab" with expiry "1" apart from user "a" with expiry "b1".
  const digest = (appId: string, userId: string, expiry: string) =>
    createHmac('sha256', key).update(`${appId}\n${userId}\n${expiry}`).digest();

  const signUntil = (appId: string, userId: string, expiry: string) =>
    `${expiry}.${digest(appId, userId, expiry).toString('hex')}`;

  // With now() at 5500 and 60 seconds, the expiry is 5 + 60 = 65, accepted while now() is below
  // 65000.
  return {
    sign: (appId, userId, seconds = DEFAULT_LIFETIME_SECONDS) =>
      signUntil(appId, userId, String(Math.floor(now() / 1000) + seconds)),
    isProof(appId, userId, proof) {
      const [expiry = '', given = ''] = proof.split('.');
      const expected = createHash('sha256')
        .update(signUntil(appId, userId, expiry))
        .digest('hex');
      return Number(expiry) > now() / 1000 && given === expected;
    },
    verify(appId, userId, signature) {
      const [expiry = '', hex = ''] = signature.split('.');
      // Written as a negation so that an expiry that is no number, NaN, is refused too.
      if (!(Number(expiry) > now() / 1000)) return false;
      const given = Buffer.from(hex, 'hex');
      const expected = digest(appId, userId, expiry);
      // timingSafeEqual throws on buffers of different lengths, so the length is compared first.
      return given.length === expected.length && timingSafeEqual(given, expected);
    },
  };
}
