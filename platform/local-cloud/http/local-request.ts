import type { IncomingMessage } from 'node:http';

/** Host names that always resolve to this machine. */
const LOCAL_HOST = /^(?:https?:\/\/)?(?:(?:[\w-]+\.)*localhost|127(?:\.\d+){3}|\[::1\])(?::\d+)?$/i;

/**
 * Checks Origin and Host: any web site in the user's browser can send requests here (cross-site requests,
 * DNS rebinding).
 */
export function isLocalRequest({ headers: { host = '', origin = host } }: IncomingMessage): boolean {
  return LOCAL_HOST.test(host) && LOCAL_HOST.test(origin);
}

/**
 * Cross-site request without an Origin header, as pictures and links send them. Our own pages' requests
 * always have one.
 */
export const comesFromOtherSite = ({ headers }: IncomingMessage): boolean =>
  headers['sec-fetch-site'] === 'cross-site' && !headers.origin;

const LONGEST_LOGGED_PATH = 200;

/** The beginning of an address, for the log: anybody can ask for long ones, all the time. */
export const loggedPath = (address = '') => address.split('?')[0]!.slice(0, LONGEST_LOGGED_PATH);
