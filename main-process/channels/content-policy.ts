import type { LocalConfig } from '@common/channels';
import { cloudName, serverOrigins, serverTable, shopOrigin } from '@common/environment';

/**
 * Content-Security-Policy of every page. Requests are held to the servers of the running environment,
 * frames to the sites among them. Pictures and recordings may lie anywhere: with a shop, or with the
 * service where a user keeps their profile.
 */
export function contentPolicy(config: Partial<LocalConfig>): string {
  // In a policy "http" stands for "https" too, and "ws" for "wss".
  const servers = serverOrigins(config).replace(/^https/, 'http');
  // Another cloud names the hosts of a class only when somebody enters it.
  const clouds = cloudName(config) === 'platform' ? '' : ' https: wss:';
  const sites = Object.values(serverTable(config) ?? {}).flatMap(({ protocol, hostname, liveComponent }) => [
    `${protocol}://${hostname}`,
    ...(liveComponent ? [new URL(liveComponent).origin] : []),
  ]);
  return [
    "default-src 'none'",
    // The person mask of virtual backgrounds is a compiled model, loaded by a script that the page makes.
    "script-src 'self' blob: 'wasm-unsafe-eval'",
    "worker-src 'self' blob:",
    "style-src 'self' 'unsafe-inline'",
    "font-src 'self' data:",
    "img-src 'self' data: blob: http: https:",
    "media-src 'self' data: blob: http: https:",
    `connect-src 'self' data: blob: ${servers} ${servers.replace('http', 'ws')}${clouds}`,
    `frame-src 'self' blob: ${[...new Set(sites), shopOrigin(config, '*')].join(' ')}`,
    "base-uri 'none'",
    "form-action 'none'",
  ].join('; ');
}
