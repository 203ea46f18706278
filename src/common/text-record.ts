import { unescapeText } from './escaped-text';

const withoutEntities = (text: string) =>
  unescapeText(text).replaceAll('&amp;', '&').replaceAll('$#39;', '\\');

/**
 * The record in a text message of a live's chat, undefined when there is none. Some clients send it URI-encoded,
 * others with markup escaped. It is read as it stands first: links in it keep their "%20".
 */
export function decodeTextRecord(text: string): Record<string, unknown> | undefined {
  for (const decode of [String, decodeURIComponent, withoutEntities]) {
    try {
      const record: unknown = JSON.parse(decode(text));
      if (typeof record === 'object' && record !== null && !Array.isArray(record))
        return record as Record<string, unknown>;
    } catch {
      // Written in another of these forms, or no record.
    }
  }
  return undefined;
}
