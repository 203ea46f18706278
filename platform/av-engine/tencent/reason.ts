import type { RtcError } from 'trtc-sdk-v5';
import { messageOf } from '../errors';

/** The SDK's codes without its texts, which repeat what it was called with: signatures, too. */
export function reasonOf(error: unknown): string {
  const { code, extraCode } = error as Partial<RtcError>;
  return code === undefined ? messageOf(error) : [code, extraCode].filter(Boolean).join(', ');
}
