import { createHash, createHmac, randomBytes, timingSafeEqual } from 'node:crypto';
import type { Signatures } from './contract';

const DEFAULT_LIFETIME_SECONDS = 24 * 60 * 60;

/** Login signatures that IM, audio/video and whiteboard all check. The key lives as long as the server. */
export function createSignatures(now: () => number = Date.now): Signatures {
  const key = randomBytes(32);
  const digest = (appId: string, userId: string, expiry: string) =>
    createHmac('sha256', key).update(`${appId}\n${userId}\n${expiry}`).digest();

  const signUntil = (appId: string, userId: string, expiry: string) =>
    `${expiry}.${digest(appId, userId, expiry).toString('hex')}`;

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
      if (!(Number(expiry) > now() / 1000)) return false;
      const given = Buffer.from(hex, 'hex');
      const expected = digest(appId, userId, expiry);
      return given.length === expected.length && timingSafeEqual(given, expected);
    },
  };
}
