import { createPublicKey, verify } from 'node:crypto';
import { basename } from 'node:path';

/** What a feed says of its newest version, in `latest.json`. The package lies beside it. */
export interface Release {
  /** "1.10.16" */
  version: string;
  /** Name of a zip archive that holds the program's folders. */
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

/** Throws for anything that the maker of this client has not signed. */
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
