/*
 * Tests who counts as present in a class and what a member of one class can reach in another, over
 * real sockets and requests to a started platform. Members sign in by phone, fetch their own
 * record with its signature, and use that to open message, gateway, picture or board connections.
 * One platform serves the whole run without a reset, so changes to class 1001 and to the moved
 * clock can carry over from one test to the next.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { WebSocket } from 'ws';
import { enterGateway } from '../../../../tests/support/signalling-members';
import { startTestPlatform, type TestPlatform } from '../../test-platform';

let platform: TestPlatform;
beforeAll(async () => {
  platform = await startTestPlatform();
});
afterAll(() => platform.close());

/** The messages of one member's connection; just enough of a client to be present. */
async function connect(self: { SDKAPPID: number; user_id: string; sign: string }) {
  // Replacing 'http' by 'ws' also turns https into wss.
  const socket = new WebSocket(`${platform.cloud.origin.replace('http', 'ws')}/local/im`);
  const pushes: any[] = [];
  const answers = new Map<number, (frame: any) => void>();
  socket.on('message', (text) => {
    const frame = JSON.parse(String(text));
    // Frames with an event are pushes; the others answer a request and are matched by its id.
    if (frame.event) pushes.push(frame);
    else answers.get(frame.id)?.(frame);
  });
  // The ws library throws when something is sent before the connection is open.
  await new Promise((resolve) => socket.on('open', resolve));
  let id = 0;
  const ask = (op: string, data: object) =>
    new Promise<any>((resolve) => {
      // The resolver is stored before the request goes out, so an answer can't arrive without its
      // receiver. Ids start at 1.
      answers.set(++id, resolve);
      socket.send(JSON.stringify({ id, op, data }));
    });
  const login = {
    appId: String(self.SDKAPPID),
    userId: self.user_id,
    userSig: self.sign,
    client: self.user_id,
  };
  expect(await ask('login', login)).toMatchObject({ ok: true });
  expect(await ask('join', { groupId: '901001' })).toMatchObject({ ok: true });
  return { socket, pushes, ask };
}

test('a member who logs out of the messages leaves the class for everybody', async () => {
  const enter = async (phone: string) => {
    const user = await platform.login(phone);
    const { self } = await user.get('base/qv.big_class.initialize', { lesson_id: '1001' });
    return { user, connection: await connect(self) };
  };
  const teacher = await enter('13800000001');
  const student = await enter('13800000011');
  await student.connection.ask('logout', {});

  // The push arrives on its own connection at its own time, hence the wait. It also shows that the
  // server has handled the departure before the list is asked for.
  await vi.waitFor(() => expect(JSON.stringify(teacher.connection.pushes)).toContain('is_online'));
  const { online_user_ids } = await teacher.user.get('user/qv.big_class.user.list', { lesson_id: '1001' });
  // The teacher is still connected, but this list doesn't name teachers.
  expect(online_user_ids).toEqual([]);
  teacher.connection.socket.close();
  student.connection.socket.close();
});

// This student never opens the message connection, so his gateway connections alone keep him
// present.
test('a member without IM is there as long as the gateway reaches him', async () => {
  const student = await platform.login('13800000012');
  const { self } = await student.get('base/qv.big_class.initialize', { lesson_id: '1001' });
  const account = {
    server: platform.cloud.origin,
    appId: String(self.SDKAPPID),
    userId: self.user_id,
    userSig: self.sign,
  };
  // Moves the platform's clock first and then asks, so the steps of the test add up.
  const isThere = async (afterSeconds: number) => {
    platform.cloud.services.world.moveClock(afterSeconds * 1000);
    const { online_user_ids } = await student.get('user/qv.big_class.user.list', { lesson_id: '1001' });
    return online_user_ids.includes(self.user_id);
  };
  const isUnreachable = () => !platform.cloud.services.gateway.has(account.appId, '901001', self.user_id);

  const first = await enterGateway(account, '901001');
  // Ten minutes are past the five after which a page without messages counts as closed; the
  // gateway connection keeps him in.
  expect(await isThere(600)).toBe(true);
  // The second connection opens before the first one closes, so the gateway reaches him throughout
  // and the leaving of the first must not count.
  const second = await enterGateway(account, '901001');
  first.close();
  expect(await isThere(20)).toBe(true);
  second.close();
  // The clock may move only once the server has noticed the closing, because the grace period is
  // counted from that moment.
  await vi.waitUntil(isUnreachable);
  // Five seconds are still within the grace period; the twenty after them go past it.
  expect(await isThere(5)).toBe(true);
  await isThere(20);
  // Asks again without moving the clock, as the check may finish a little later than the move.
  await vi.waitFor(async () => expect(await isThere(0)).toBe(false));
});

// The teacher opens no message or gateway connection here, so after the restart nothing would
// report him as gone. Presence therefore counts share leaders as just arrived when it starts and
// checks them five minutes later.
test('a share ends when its leader does not come back after a restart', async () => {
  const teacher = await platform.login('13800000001');
  const { self } = await teacher.get('base/qv.big_class.initialize', { lesson_id: '1001' });
  const share = { lesson_id: '1001', is_multi_share: 1, controller_id: self.user_id };
  await teacher.get('tools/qv.big_class.tools.multi_screen_store', share);
  const isShared = async () => {
    const stored = await teacher.get('tools/qv.big_class.tools.multi_screen_get', { lesson_id: '1001' });
    return Number(stored.is_multi_share) === 1;
  };
  await platform.restart();
  expect(await isShared()).toBe(true);
  // Six minutes, one more than the time a page may go without messages.
  platform.cloud.services.world.moveClock(6 * 60_000);
  await vi.waitFor(async () => expect(await isShared()).toBe(false));
});

test('a pupil of one class gets neither messages nor pictures nor boards of another', async () => {
  const pupil = await platform.login('13800000018');
  const { self } = await pupil.get('base/qv.big_class.initialize', { lesson_id: '1001' });
  const { SDKAPPID: appId, user_id: userId, sign: userSig } = self;
  const { socket, ask } = await connect(self);
  expect(await ask('join', { groupId: '902001' })).toMatchObject({ ok: false });
  socket.close();

  // One socket for each attempt; its first message is taken as the answer to the request.
  const enter = async (roomId: number) => {
    const room = new WebSocket(`${platform.cloud.origin.replace('http', 'ws')}/local/av`);
    room.on('open', () =>
      room.send(JSON.stringify({ id: 1, op: 'enter', data: { appId, roomId, userId, userSig } })),
    );
    const answer = await new Promise((resolve) => room.once('message', resolve));
    room.close();
    return JSON.parse(String(answer)).ok;
  };
  expect([await enter(901001), await enter(902001)]).toEqual([true, false]);

  // The same signature serves messages, pictures and boards, so a refusal comes from the class and
  // not from a bad sign-in.
  const headers = { 'x-board-app': `${appId}`, 'x-board-user': userId, 'x-board-signature': userSig };
  const board = async (classId: number) =>
    (await fetch(`${platform.cloud.origin}/local/board/${classId}/records`, { headers })).status;
  // The last one belongs to no class.
  expect([await board(901001), await board(902001), await board(999)]).toEqual([200, 403, 403]);
});
