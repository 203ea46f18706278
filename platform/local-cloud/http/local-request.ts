import type { IncomingMessage } from 'node:http';

/** Names that lead to this machine wherever somebody looks them up. */
const LOCAL_HOST = /^(?:https?:\/\/)?(?:(?:[\w-]+\.)*localhost|127(?:\.\d+){3}|\[::1\])(?::\d+)?$/i;

/**
 * Whatever web site is open in the user's browser can ask this server too. Its pages show by their origin,
 * or by the site's name when that was made to lead here.
 */
export function isLocalRequest({ headers: { host = '', origin = host } }: IncomingMessage): boolean {
  return LOCAL_HOST.test(host) && LOCAL_HOST.test(origin);
}

/**
 * Another site's page can also ask by a picture or a link, which name no origin; the browser marks those.
 * Requests of our own pages name theirs.
 */
export const comesFromOtherSite = ({ headers }: IncomingMessage): boolean =>
  headers['sec-fetch-site'] === 'cross-site' && !headers.origin;
