/*
 * Base64 by Node's Buffer; encoding covers just the view's bytes, not its whole buffer.
 */
import type { Base64 } from './packing';

export const nodeBase64: Base64 = {
  encode: (bytes) => Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString('base64'),
  decode: (text) => new Uint8Array(Buffer.from(text, 'base64')),
};
