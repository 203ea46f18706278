import type { RtcError } from 'trtc-sdk-v5';
import { messageOf } from '../errors';

/** Given up because the room was left, or something newer has taken its place. */
const ABORTED = 5998;

/** The SDK's codes without its texts, which repeat what it was called with: signatures, too. */
export function reasonOf(error: unknown): string {
  const { code, extraCode } = error as Partial<RtcError>;
  return code === undefined ? messageOf(error) : [code, extraCode].filter(Boolean).join(', ');
}

export function noteFailure(what: string, error: unknown): void {
  if ((error as Partial<RtcError>).code !== ABORTED) console.warn(`${what}: ${reasonOf(error)}`);
}
