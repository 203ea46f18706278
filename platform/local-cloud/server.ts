import { createServer, type RequestListener } from 'node:http';
import type { Socket } from 'node:net';
import type { AreaFactory, CloudServices } from './contract';
import { createDispatcher } from './http/dispatcher';
import { TestHooks } from './http/test-hooks';
import { listen } from './listen';
import { createMessengerRelay } from './messenger';
import { AREAS, HUBS } from './modules';
import { Rates } from './rates';
import { RoomPresence } from './room-presence';
import { createSignatures, openSigningKey } from './signatures';
import { acceptSockets } from './sockets';
import { openWorld } from './world/world';

export interface LocalCloudOptions {
  /** 0: the one of the last run, else any free one. */
  port: number;
  dataFolder: string;
  documentReader?: CloudServices['documentReader'];
  viewerPage?: CloudServices['viewerPage'];
  /** Path of LibreOffice, which is usually found by itself; "": none. */
  office?: string;
  /** Opens the test hooks, and the world holds the fixed demo records only. */
  testMode?: boolean;
  /** Plenty of lessons, lives and files; by default outside test mode. */
  demoData?: boolean;
  log?: CloudServices['log'];
  /** Clock of the platform, for tests that cannot wait. */
  now?: () => number;
  /** Hears the address before the data is read; requests wait until the server can answer them. */
  onListening?: (origin: string) => void;
  /** More modules than the usual ones, for tests of a single hub. */
  extraModules?: AreaFactory[];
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

  // Listen first: stored addresses are read with the current port. Early requests wait for the routes.
  let setListener: (listener: RequestListener) => void = () => {};
  const listener = new Promise<RequestListener>((resolve) => (setListener = resolve));
  const server = createServer((request, response) => {
    // It has to wait for the answer to an earlier request. Browsers never ask so; a program that reads nothing could
    // leave thousands of answers here, with the files that they have opened.
    if (!response.socket) request.socket.destroy();
    else void listener.then((answer) => answer(request, response));
  });
  const connections = new Set<Socket>();
  server.on('connection', (connection) => {
    connections.add(connection);
    connection.once('close', () => connections.delete(connection));
  });
  const port = await listen(server, options.port, dataFolder);
  const origin = `http://127.0.0.1:${port}`;
  options.onListening?.(origin);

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
  const rates = new Rates();
  world.onReset(() => rates.reset());
  const messenger = createMessengerRelay(log);
  const services: CloudServices = {
    world,
    signatures: createSignatures(await openSigningKey(dataFolder, log), world.now),
    messenger: messenger.relay,
    media: new RoomPresence(),
    gateway: new RoomPresence(),
    rates,
    origin: () => origin,
    dataFolder,
    documentReader: options.documentReader,
    viewerPage: options.viewerPage,
    office: options.office,
    testMode,
    log,
  };

  const modules = [...HUBS, ...AREAS, ...(options.extraModules ?? [])].map((create) => create(services));
  for (const module of modules) if (module.messenger) messenger.connect(module.messenger);
  const hubs = modules.flatMap((module) => module.hubs ?? []);
  const sockets = acceptSockets(server, hubs, log);
  const tests = testMode ? new TestHooks(world) : undefined;
  setListener(createDispatcher(modules, services, tests));

  return {
    port,
    origin,
    services,
    async close() {
      sockets.close();
      modules.forEach((module) => module.close?.());
      const closed = new Promise<void>((resolve) => server.close(() => resolve()));
      // WebSockets as well, also one that is just opening: the server ends with its last connection.
      connections.forEach((connection) => connection.destroy());
      await closed;
      await world.close();
    },
  };
}
