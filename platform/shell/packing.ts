/**
 * Values as text and back, for both ends of a message. JSON carries all but bytes ({"$bytes": base64})
 * and absent list members ({"$none": 1}). Records that hold such a key themselves get one more "$".
 */

export interface Base64 {
  encode(bytes: Uint8Array): string;
  decode(text: string): Uint8Array;
}

const MARK = /^\$+(bytes|none)$/;

function bytesOf(value: unknown): Uint8Array | undefined {
  if (value instanceof Uint8Array) return value;
  if (ArrayBuffer.isView(value)) return new Uint8Array(value.buffer, value.byteOffset, value.byteLength);
  return value instanceof ArrayBuffer ? new Uint8Array(value) : undefined;
}

export function pack(values: unknown[], base64: Base64): string {
  return JSON.stringify(values, function (this: any, key: string, value: unknown) {
    // Buffers have turned themselves into a list of numbers by now; the holder still has them.
    const original = this[key];
    if (original === null || typeof original !== 'object') {
      const absent = original === undefined || typeof original === 'function' || typeof original === 'symbol';
      return absent && Array.isArray(this) ? { $none: 1 } : value;
    }
    const bytes = bytesOf(original);
    if (bytes) return { $bytes: base64.encode(bytes) };
    if (Array.isArray(value) || value === null || typeof value !== 'object') return value;
    const names = Object.keys(value);
    if (!names.some((name) => MARK.test(name))) return value;
    return Object.fromEntries(
      names.map((name) => [MARK.test(name) ? `$${name}` : name, Reflect.get(value, name)]),
    );
  });
}

export function unpack(text: string, base64: Base64): unknown[] {
  // Most messages hold no mark, and a reviver costs many times the parsing.
  if (!text.includes('"$')) return JSON.parse(text);
  return JSON.parse(text, (_key, value) => {
    if (value === null || typeof value !== 'object' || Array.isArray(value)) return value;
    if (typeof value.$bytes === 'string') return base64.decode(value.$bytes);
    if (value.$none === 1) return undefined;
    const names = Object.keys(value);
    if (!names.some((name) => MARK.test(name))) return value;
    return Object.fromEntries(names.map((name) => [MARK.test(name) ? name.slice(1) : name, value[name]]));
  });
}
