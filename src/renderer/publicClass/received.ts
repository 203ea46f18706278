/** Reads what others send: clients of members and servers, each of which may leave out or misuse any field. */

export type Fields = Readonly<Record<string, unknown>>;

const LOCAL_HOSTS = ['127.0.0.1', 'localhost'];

export const textIn = (fields: Fields, name: string): string => {
  const value = fields[name];
  return typeof value === 'string' || typeof value === 'number' ? String(value) : '';
};
export const numberIn = (fields: Fields, name: string): number => Number(textIn(fields, name)) || 0;

export const asFields = (value: unknown): Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as Fields) : {};

/** Empty for anything that is no picture, film or page of the web. */
export function webAddress(value: unknown): string {
  if (typeof value !== 'string' || !URL.canParse(value)) return '';
  const url = new URL(value);
  if (url.protocol === 'blob:') return value;
  if (url.protocol === 'http:' && !LOCAL_HOSTS.includes(url.hostname)) url.protocol = 'https:';
  return /^https?:$/.test(url.protocol) ? url.href : '';
}
