import { homedir } from 'node:os';

const escaped = (text: string) => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');

/**
 * Writes "~" for the user's home folder, whose path mostly holds their name. It is found in paths, in
 * addresses and, with doubled backslashes, in JSON.
 */
export function createPathShortener(home = homedir()): (text: string) => string {
  const parts = home.split(/[\\/]/).filter((part) => part);
  if (parts.length === 0) return (text) => text;
  const names = parts.map((part) => `(?:${escaped(part)}|${escaped(encodeURIComponent(part))})`);
  const start = home.startsWith('/') ? '/' : '';
  const pattern = new RegExp(`${start}${names.join('(?:/|\\\\+)')}(?![\\w-])`, 'gi');
  return (text) => text.replace(pattern, '~');
}
