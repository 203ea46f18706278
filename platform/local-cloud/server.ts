import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { AreaFactory, CloudServices } from './contract';
import { createDispatcher } from './http/dispatcher';
import { TestDesk } from './http/test-hooks';
import { createMessengerRelay } from './messenger';
import { AREAS, HUBS } from './parts';
import { createSignatures } from './signatures';
import { acceptSockets } from './sockets';
import { openWorld } from './world/world';

export interface LocalCloudOptions {
  /** 0: any free one. */
  port: number;
  dataFolder: string;
  testMode?: boolean;
  log?: CloudServices['log'];
  /** Clock of the platform, for tests that cannot wait. */
  now?: () => number;
  /** More parts than the usual ones, for tests of a single hub. */
  extraParts?: AreaFactory[];
}

export interface LocalCloud {
  port: number;
  /** "http://127.0.0.1:PORT" */
  origin: string;
  services: CloudServices;
  close(): Promise<void>;
}

const logToConsole: CloudServices['log'] = (level, text) => {
  if (level !== 'info') console.error(`platform: ${text}`);
};

export async function startLocalCloud(options: LocalCloudOptions): Promise<LocalCloud> {
  const { dataFolder, testMode = false, log = logToConsole, now = Date.now } = options;
  const world = await openWorld(dataFolder, now, (text) => log('warn', text));
  const messenger = createMessengerRelay(log);
  let origin = '';
  const services: CloudServices = {
    world,
    signatures: createSignatures(now),
    messenger: messenger.relay,
    origin: () => origin,
    dataFolder,
    testMode,
    log,
  };

  const parts = [...HUBS, ...AREAS, ...(options.extraParts ?? [])].map((create) => create(services));
  for (const part of parts) if (part.messenger) messenger.connect(part.messenger);
  const desk = testMode ? new TestDesk(() => world.reset()) : undefined;
  const server = createServer(createDispatcher(parts, services, desk));
  const sockets = acceptSockets(
    server,
    parts.flatMap((part) => part.hubs ?? []),
    log,
  );

  async function close(): Promise<void> {
    sockets.close();
    parts.forEach((part) => part.close?.());
    const closed = new Promise<void>((resolve) => server.close(() => resolve()));
    server.closeAllConnections();
    await closed;
    await world.close();
  }

  try {
    await new Promise<void>((resolve, reject) => {
      server.once('error', reject);
      server.listen(options.port, '127.0.0.1', resolve);
    });
  } catch (error) {
    await close();
    throw error;
  }
  const { port } = server.address() as AddressInfo;
  origin = `http://127.0.0.1:${port}`;
  return { port, origin, services, close };
}
