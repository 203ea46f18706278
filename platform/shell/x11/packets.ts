/** Packets of the X11 protocol; every length counts words of four bytes. */

export const padded = (length: number) => (length + 3) & ~3;

/** Numbers as X11 sends them. */
export function words(...values: number[]): Buffer {
  const bytes = Buffer.alloc(values.length * 4);
  values.forEach((value, index) => bytes.writeUInt32LE(value >>> 0, index * 4));
  return bytes;
}

/** `code` and `detail` are the protocol's own numbers. */
export function request(code: number, detail: number, body: Buffer): Buffer {
  const bytes = Buffer.alloc(padded(4 + body.length));
  bytes.writeUInt8(code, 0);
  bytes.writeUInt8(detail, 1);
  bytes.writeUInt16LE(bytes.length / 4, 2);
  body.copy(bytes, 4);
  return bytes;
}
