const NAMES =
  '\\w*token|(?:\\w+_)?sign|credentials|phone_code|privateKey|privateMapKey|AccessKeyId|\\w*secret\\w*|\\w*password\\w*';
const SECRET_NAME = new RegExp(`^(?:${NAMES})$`, 'i');
/** `"token":"…"`, `token=…` and the same inside JSON text that was written into JSON text. */
const SECRET_IN_TEXT = new RegExp(
  `((?<!\\w)(?:${NAMES})\\\\*"?\\s*[:=]\\s*)(\\\\*"?)([^\\s"\\\\,&{}\\[\\]]+)`,
  'gi',
);
const MASK = '***';

function isPlain(value: object): boolean {
  const prototype: unknown = Object.getPrototypeOf(value);
  return prototype === Object.prototype || prototype === null;
}

/**
 * A copy for logs and reports: logins, signatures, keys and passwords are masked at any depth, in texts
 * as well.
 */
export function maskSecrets<Value>(value: Value): Value;
export function maskSecrets(value: unknown): unknown {
  return mask(value, []);
}

function mask(value: unknown, parents: object[]): unknown {
  if (typeof value === 'string') return value.replace(SECRET_IN_TEXT, `$1$2${MASK}`);
  if (typeof value !== 'object' || value === null) return value;
  if (parents.includes(value)) return '[circular]';
  const within = [...parents, value];
  if (Array.isArray(value)) return value.map((item) => mask(item, within));
  if (!isPlain(value)) return value;
  return Object.fromEntries(
    Object.entries(value).map(([name, field]) => [
      name,
      SECRET_NAME.test(name) && field ? MASK : mask(field, within),
    ]),
  );
}
