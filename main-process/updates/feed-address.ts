/*
 * Turns the address of an update feed into a URL to resolve file names against, or throws.
 */
import type { LocalConfig } from '@common/channels';
import { serverTable } from '@common/environment';

const isLoopback = ({ hostname }: URL) => ['127.0.0.1', 'localhost', '[::1]'].includes(hostname);

/** Allows only hosts of the running environment, by https; http is allowed on loopback. */
export function checkFeedAddress(address: string, config: Partial<LocalConfig>): URL {
  // Without the slash at the end, resolving `latest.json` would replace the last folder,
  // `updates`, instead of going into it.
  const feed = URL.canParse(address) ? new URL(address.endsWith('/') ? address : `${address}/`) : undefined;
  const isSafe = feed && (feed.protocol === 'https:' || (feed.protocol === 'http:' && isLoopback(feed)));
  const hosts = Object.values(serverTable(config) ?? {}).map(({ hostname }) => hostname);
  // `host` includes a port that isn't the scheme's default.
  if (!isSafe || !hosts.includes(feed.host)) throw new Error('No updates are taken from this address');
  return feed;
}
