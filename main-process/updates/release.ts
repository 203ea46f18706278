import { createPublicKey, verify } from 'node:crypto';
import { basename } from 'node:path';

/** Content of a feed's `latest.json`. The package is in the same folder. */
export interface Release {
  /** "1.10.16" */
  version: string;
  /** Zip archive with the folders `dist` and `static`, optionally `node_modules`. */
  file: string;
  /** Bytes. */
  size: number;
  /** Hex. */
  sha512: string;
  /** Ed25519 over `signedText`, Base64. */
  signature: string;
}

export const signedText = ({ version, file, size, sha512 }: Omit<Release, 'signature'>) =>
  [version, file, size, sha512].join('\n');

/** Throws when the release is incomplete or not signed with the key. */
export function readRelease(text: string, publicKey: string): Release {
  const release = JSON.parse(text) as Release;
  const { version, file, size, sha512, signature } = release;
  const isWhole =
    /^\d+\.\d+\.\d+$/.test(version) &&
    /^[\w.-]+\.zip$/.test(file) &&
    basename(file) === file &&
    Number.isSafeInteger(size) &&
    /^[\da-f]{128}$/.test(sha512);
  if (!isWhole) throw new Error('The feed describes no version');
  const isSigned = verify(
    null,
    Buffer.from(signedText(release)),
    createPublicKey(publicKey),
    Buffer.from(String(signature), 'base64'),
  );
  if (!isSigned) throw new Error(`Version ${version} is not signed with the client's key`);
  return release;
}
