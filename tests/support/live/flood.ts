import { setTimeout as pause } from 'node:timers/promises';
import { WebSocket } from 'ws';
import { AV_PATH } from '../../../platform/av-engine/wire';
import { IM_PATH } from '../../../platform/im/wire';
import {
  VIEWER_PATH,
  VIEWER_PICTURES_PATH,
  VIEWER_TOKEN_HEADER,
  type ViewerEntry,
} from '../../../platform/viewer/wire';
import { SocketPacketCodec } from '../../../src/common/socket-packet-codec';

const SCENE = 1;
const PUBLISHER = 20;
const FRAMES_AT_ONCE = 50;
const MOST_UNSENT_BYTES = 256 * 1024;
const NEWCOMERS_AT_ONCE = 20;

type Frame = { op: string; data?: object };

/** One program that speaks the wire of a live's viewers and floods it, until it is stopped. */
export class Flood {
  readonly sent: Record<string, number> = {};
  private isOver = false;
  private readonly roads: Promise<void>[] = [];

  constructor(
    private readonly server: string,
    private readonly aliveId: string,
  ) {}

  /** On every road at once, under one name; and new names all the time. */
  async start(teacherId: string): Promise<void> {
    const { account, viewer, token } = await this.enter();
    const { app_id, sign, group_id, room_id } = account;
    const watching = { op: 'enter', data: { alive_id: this.aliveId, token } };
    const signedIn = { op: 'login', data: { appId: app_id, userId: viewer.user_id, userSig: sign } };
    const media = {
      ...{ appId: Number(app_id), roomId: Number(room_id), userId: viewer.user_id, userSig: sign },
      ...{ scene: SCENE, role: PUBLISHER },
    };
    const record = (number: number) => ({
      ...{
        comment_id: `flood${number}`,
        content_type: 0,
        msg_content: `Buy now! ${number}`,
        type: number % 2,
      },
      ...{ user_id: viewer.user_id, is_show: 1 },
    });
    const message = (number: number) => ({
      ...{ ID: `f-${number}-x`, to: group_id, type: 'TIMTextElem', conversationType: 'CONV_GROUP' },
      payload: { text: JSON.stringify(record(number)) },
    });

    this.ask('page', VIEWER_PATH, watching, (number) => [
      { op: 'history' },
      { op: 'like' },
      { op: number % 2 ? 'apply' : 'withdraw', data: { mode: 1 } },
      { op: 'answer_form', data: { form_id: 'v_1', choices: [0] } },
      { op: 'sign' },
    ]);
    this.ask('im', IM_PATH, signedIn, (number) => [
      { op: number % 10 ? 'join' : 'quit', data: { groupId: group_id } },
      { op: 'send', data: { message: message(number) } },
    ]);
    this.ask('media', AV_PATH, { op: 'enter', data: media }, (number) => [
      { op: 'want', data: { to: teacherId, kind: 'video', on: number % 2 === 0, width: number } },
      {
        op: 'signal',
        data: { to: teacherId, connection: 1e9 + number, description: { type: 'offer', sdp: '' } },
      },
    ]);
    this.speak(viewer.user_id, group_id, sign, record);
    for (let lane = 0; lane < NEWCOMERS_AT_ONCE; lane += 1)
      this.repeat('newcomers', () => this.enter().then(() => {}));
    this.repeat('pictures', async () => {
      const headers = { [VIEWER_TOKEN_HEADER]: token };
      await fetch(this.server + VIEWER_PICTURES_PATH, { method: 'POST', headers, body: 'no picture' });
    });
    this.repeat('commands', async () => {
      await fetch(`${this.server}/_alive/client/save_msg?token=${token}`, { method: 'POST' });
    });
  }

  async stop(): Promise<void> {
    this.isOver = true;
    await Promise.all(this.roads);
  }

  /** Like a page that was never here before. */
  private async enter(): Promise<ViewerEntry> {
    const socket = await this.open(VIEWER_PATH);
    const answer = new Promise<ViewerEntry>((resolve, reject) => {
      socket.once('message', (text) => resolve(JSON.parse(String(text)).data));
      socket.once('close', () => reject(new Error('The server has closed the connection')));
    });
    socket.send(JSON.stringify({ id: 1, op: 'enter', data: { alive_id: this.aliveId } }));
    return answer.finally(() => socket.close());
  }

  private open(path: string): Promise<WebSocket> {
    const socket = new WebSocket(this.server.replace('http', 'ws') + path);
    return new Promise((resolve, reject) => {
      socket.on('error', reject);
      socket.on('open', () => resolve(socket));
    });
  }

  private repeat(road: string, act: () => Promise<void>): void {
    const run = async () => {
      while (!this.isOver) {
        await act().catch(() => pause(10));
        this.sent[road] = (this.sent[road] ?? 0) + 1;
      }
    };
    this.roads.push(run());
  }

  /** Waits for no answer, only until the network has taken what was written. */
  private async pour(road: string, socket: WebSocket, write: (number: number) => number): Promise<void> {
    let number = 0;
    while (!this.isOver && socket.readyState === WebSocket.OPEN) {
      for (let count = 0; count < FRAMES_AT_ONCE; count += 1)
        this.sent[road] = (this.sent[road] ?? 0) + write((number += 1));
      do await pause(1);
      while (socket.bufferedAmount > MOST_UNSENT_BYTES && !this.isOver);
    }
    socket.terminate();
  }

  private ask(road: string, path: string, greeting: Frame, frames: (number: number) => Frame[]): void {
    this.repeat(`${road} connections`, async () => {
      const socket = await this.open(path);
      let id = 0;
      const send = (frame: Frame) => socket.send(JSON.stringify({ id: (id += 1), ...frame }));
      send(greeting);
      await this.pour(road, socket, (number) => {
        const list = frames(number);
        list.forEach(send);
        return list.length;
      });
    });
  }

  /** The message gateway, under its library's framing. */
  private speak(username: string, rid: string, sign: string, record: (number: number) => object): void {
    this.repeat('gateway connections', async () => {
      const socket = await this.open('/socket.io/?EIO=4&transport=websocket');
      const send = (number: number, route: string, body: object) =>
        socket.send(
          `42${JSON.stringify(['message', SocketPacketCodec.encode(number, route, JSON.stringify(body))])}`,
        );
      socket.on('message', (text) => String(text) === '2' && socket.send('3'));
      socket.send('40');
      send(0, 'connector.entryHandler.enter', { username, rid, sign });
      await this.pour('gateway', socket, (number) => {
        send(number, 'chat.chatHandler.send', { rid, content: record(1e6 + number) });
        return 1;
      });
    });
  }
}
