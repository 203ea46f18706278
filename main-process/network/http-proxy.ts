/*
 * Sends a page's request to a server of the configured environment and hands back the reply as
 * text. The host must be in the server table, which also gives the protocol, and stored fields are
 * added to the query. Whatever fails on the way, from an unknown host to a late reply, becomes a
 * JSON text with an error code instead of a rejection.
 */
import { serverTable } from '@common/environment';
import type { Client } from '../client';

/** The page's HTTP client reads this code as "no reply". */
const NO_REPLY = -11;
const TIMEOUT_MS = 30_000;

type Servers = Pick<Client, 'store' | 'config'>;

interface ProxyRequest {
  method: 'GET' | 'POST';
  host: string;
  path: string;
  params: Record<string, unknown>;
}

function addressOf({ store, config }: Servers, { method, host, path, params }: ProxyRequest): string {
  const servers = Object.values(serverTable(config.read(['environment', 'platform'])) ?? {});
  const server = servers.find(({ hostname }) => hostname === host);
  if (!server) throw new Error(`${host} is no server of this client`);

  // Stored fields come last, so they win over a page's parameter of the same name; with POST the
  // parameters go into the body alone.
  const fields = {
    ...(method === 'GET' ? params : {}),
    ...store.getData('token', 'role', 'sv', 'sw', 'dn'),
  };
  const present = Object.entries(fields).filter(([, value]) => value !== undefined && value !== null);
  const query = new URLSearchParams(present.map(([name, value]) => [name, String(value)]));
  return `${server.protocol}://${server.hostname}/${path}?${query}`;
}

/** Asks a server of the client's own environment; a failure is answered too, the page waits for it. */
export async function askServer(client: Servers, request: ProxyRequest): Promise<string> {
  try {
    const response = await fetch(addressOf(client, request), {
      method: request.method,
      signal: AbortSignal.timeout(TIMEOUT_MS),
      ...(request.method === 'POST' && {
        headers: { 'content-type': 'application/json' },
        body: JSON.stringify(request.params),
      }),
    });
    if (!response.ok) throw new Error(`HTTP status ${response.status}`);
    // Awaited here so that a reply that breaks off is caught below too.
    return await response.text();
  } catch (error) {
    return JSON.stringify({ code: NO_REPLY, msg: String(error), data: '' });
  }
}
