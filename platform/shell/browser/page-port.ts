import { createServer, type AddressInfo, type Server, type Socket } from 'node:net';

export const PAGE_HOST = 'app.localhost';
export const PAGE_ORIGIN = `http://${PAGE_HOST}`;

/** Where the browser will find the client's pages. */
export interface PagePort {
  port: number;
  /** Mark in window titles that identifies this client's windows on the desktop. */
  mark: string;
  /** Path of the first window's page. */
  startPath: string;
  /** Gives the port, and who has knocked so far, to the server of the pages. */
  handOver(): { listening: Server; early: Socket[] };
}

/** Opened alone: the browser needs the number at once, and the pages' server only later. */
export async function openPagePort(): Promise<PagePort> {
  const mark = `client-${Math.random().toString(36).slice(2, 10)}`;
  const early: Socket[] = [];
  const listening = createServer({ allowHalfOpen: true, noDelay: true }, (socket) => early.push(socket));
  await new Promise<void>((done, fail) => {
    listening.once('error', fail);
    listening.listen(0, '127.0.0.1', done);
  });
  const { port } = listening.address() as AddressInfo;
  return { port, mark, startPath: `/shell/${mark}`, handOver: () => ({ listening, early }) };
}
