import { mkdir, readFile, writeFile } from 'node:fs/promises';
import type { Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';

const listenOn = (server: Server, port: number) =>
  new Promise<number>((resolve, reject) => {
    server.once('error', reject);
    server.listen(port, '127.0.0.1', () => {
      server.off('error', reject);
      resolve((server.address() as AddressInfo).port);
    });
  });

/**
 * Listens on the port, or for 0 on the last run's if it is free: stored boards and messages hold addresses
 * with it.
 */
export async function listen(server: Server, port: number, dataFolder: string): Promise<number> {
  if (port) return listenOn(server, port);
  const memory = join(dataFolder, 'port');
  const last = Number(await readFile(memory, 'utf8').catch(() => 0));
  const taken = last
    ? await listenOn(server, last).catch(() => listenOn(server, 0))
    : await listenOn(server, 0);
  await mkdir(dataFolder, { recursive: true, mode: 0o700 });
  await writeFile(memory, String(taken));
  return taken;
}
