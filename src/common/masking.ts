/** Fields that no log, report or archive may show, wherever they stand: in records, queries or texts. */
const SECRET_FIELDS = [
  '\\w*token',
  'changePasswordCode',
  'private(?:Map)?Key',
  '(?:\\w+_|user)?sign(?:ature)?',
  'user_?sig',
  'credentials?',
  'phone_code',
  'accessKeyId',
  '\\w*password\\w*',
  '\\w*secret\\w*',
  // A live's push address is enough to send into it.
  '(?:push|stream)_?(?:url|name)',
].join('|');
const SECRET_FIELD = new RegExp(`^(?:${SECRET_FIELDS})$`, 'i');

// Quotes may be escaped, once for each text inside a text, or written in URL encoding.
const NAME = `(?<![\\w-])(?:${SECRET_FIELDS})(?:\\]|%5D)?(?:\\\\*["']|%22)?\\s*(?:[:=]|%3A|%3D)\\s*`;
const QUOTED = `(?<quote>\\\\*["']).*?(?<!\\\\)\\k<quote>`;
const RECORD = `\\{(?:[^{}]|\\{[^{}]*\\})*\\}`;
const BARE = `[^\\s&,;"'{}\\]\\\\]+`;
const SECRET = new RegExp(`(?<name>${NAME})(?:${QUOTED}|${RECORD}|${BARE})`, 'gis');
const MASK = '***';

/** Sent with every request; they name the person and the device and tell a reader of logs nothing. */
const COMMON_QUERY = /^(?:token|role|sv|sw|dn|real_user_id|language|app_id)=/;
const ADDRESS = /(https?:\/\/[^\s"'\\?#]+)\?([^\s"'\\#]*)/g;

function withoutCommonQuery(_address: string, place: string, query: string): string {
  const rest = query.split('&').filter((field) => field && !COMMON_QUERY.test(field));
  return rest.length > 0 ? `${place}?${rest.join('&')}` : place;
}

function maskText(text: string): string {
  return text.replace(ADDRESS, withoutCommonQuery).replace(SECRET, (...match) => {
    const { name, quote = '' } = match.at(-1) as { name: string; quote?: string };
    return `${name}${quote}${MASK}${quote}`;
  });
}

function mask(value: unknown, parents: object[]): unknown {
  if (typeof value === 'string') return maskText(value);
  if (value instanceof Error) return maskText(value.stack ?? String(value));
  if (typeof value !== 'object' || value === null) return value;
  if (parents.includes(value)) return '[circular]';
  const within = [...parents, value];
  if (Array.isArray(value)) return value.map((item) => mask(item, within));
  if (ArrayBuffer.isView(value)) return `[${value.byteLength} bytes]`;
  // Dates, addresses, devices and the like have no fields of their own.
  if ('toJSON' in value && typeof value.toJSON === 'function') return mask(value.toJSON(), within);
  return Object.fromEntries(
    Object.entries(value).map(([name, field]) => [
      name,
      SECRET_FIELD.test(name) && field ? MASK : mask(field, within),
    ]),
  );
}

/** A copy for logs and reports: secrets masked at any depth, addresses without the common query. */
export function maskSecrets<Value>(value: Value): Value;
export function maskSecrets(value: unknown): unknown {
  return mask(value, []);
}

/** The masked value as one text. */
export function maskedText(value: unknown): string {
  const masked = mask(value, []);
  return typeof masked === 'string' ? masked : (JSON.stringify(masked) ?? String(masked));
}
