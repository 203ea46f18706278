import { createServer, type RequestListener } from 'node:http';
import type { AreaFactory, CloudServices } from './contract';
import { createDispatcher } from './http/dispatcher';
import { TestDesk } from './http/test-hooks';
import { listen } from './listen';
import { createMessengerRelay } from './messenger';
import { AREAS, HUBS } from './parts';
import { createSignatures } from './signatures';
import { acceptSockets } from './sockets';
import { findOffice } from './transcoding/office';
import { openWorld } from './world/world';

export interface LocalCloudOptions {
  /** 0: the one of the last run, else any free one. */
  port: number;
  dataFolder: string;
  documentReader?: CloudServices['documentReader'];
  /** Its LibreOffice is found by itself; "": none. */
  office?: string;
  /** Opens the test hooks, and the world holds the fixed demo records only. */
  testMode?: boolean;
  /** Plenty of lessons, lives and files; by default outside test mode. */
  demoData?: boolean;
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

  // Stored addresses hold the port, so it must be known before the data is read; early requests wait.
  let openDoor: (listener: RequestListener) => void = () => {};
  const listener = new Promise<RequestListener>((resolve) => (openDoor = resolve));
  const server = createServer((request, response) => {
    void listener.then((answer) => answer(request, response));
  });
  const port = await listen(server, options.port, dataFolder);
  const origin = `http://127.0.0.1:${port}`;

  const world = await openWorld({
    dataFolder,
    origin,
    now,
    demoData: options.demoData ?? !testMode,
    log: (text) => log('warn', text),
  }).catch((error) => {
    server.close();
    throw error;
  });
  const messenger = createMessengerRelay();
  const services: CloudServices = {
    world,
    signatures: createSignatures(world.now),
    messenger: messenger.relay,
    origin: () => origin,
    dataFolder,
    documentReader: options.documentReader,
    office: options.office ?? findOffice(),
    testMode,
    log,
  };

  const parts = [...HUBS, ...AREAS, ...(options.extraParts ?? [])].map((create) => create(services));
  for (const part of parts) if (part.messenger) messenger.connect(part.messenger);
  const hubs = parts.flatMap((part) => part.hubs ?? []);
  const sockets = acceptSockets(server, hubs, log);
  const desk = testMode ? new TestDesk(world) : undefined;
  openDoor(createDispatcher(parts, services, desk));

  return {
    port,
    origin,
    services,
    async close() {
      sockets.close();
      parts.forEach((part) => part.close?.());
      const closed = new Promise<void>((resolve) => server.close(() => resolve()));
      server.closeAllConnections();
      await closed;
      await world.close();
    },
  };
}
