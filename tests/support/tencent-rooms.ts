import type { Page, WebSocketRoute } from 'playwright-core';

/** Numbers of the messages that the SDK understands. */
export const NEWS = { removed: 9, published: 23, command: 4140 } as const;

const PEER = { userId: 'lt_anna', srcTinyId: 'anna', role: 20 };

/** What the SDK waits for after each request. */
const ANSWERS: Record<string, { cmd: number; data?: object }> = {
  'join/v2': { cmd: 20, data: { publishers: [], ability: {} } },
  get_user_list: { cmd: 4137, data: { userList: [PEER] } },
  change_role: { cmd: 4110 },
  reconnect: { cmd: 514 },
};

/** Stands in for the cloud's signalling in one page: a room where lt_anna sits, without sound and pictures. */
export class TencentRooms {
  private socket: WebSocketRoute | undefined;
  private isReachable = true;

  static async open(page: Page): Promise<TencentRooms> {
    const rooms = new TencentRooms();
    await page.route(/^https:.*\/api\/v1\/config/, (route) =>
      route.fulfill({
        headers: { 'access-control-allow-origin': '*' },
        json: { code: 0, data: { domains: ['rooms.invalid'], config: {} } },
      }),
    );
    await page.routeWebSocket(/rooms\.invalid/, (socket) => rooms.connected(socket));
    return rooms;
  }

  tell(cmd: number, data: object): void {
    this.socket?.send(JSON.stringify({ cmd, code: 0, data }));
  }

  /** Out of reach until `isReachable` again. */
  setReachable(isReachable: boolean): void {
    this.isReachable = isReachable;
    if (!isReachable) void this.socket?.close({ code: 4001 });
  }

  private connected(socket: WebSocketRoute): void {
    if (!this.isReachable) return void socket.close({ code: 4001 });
    this.socket = socket;
    socket.onMessage((text) => {
      const { cmd, seq } = JSON.parse(String(text));
      if (ANSWERS[cmd]) socket.send(JSON.stringify({ code: 0, seq, tinyId: 'own', ...ANSWERS[cmd] }));
    });
    this.tell(19, {});
  }
}
