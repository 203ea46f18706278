/*
 * Runs real clients against a hub served on a local address and breaks, silences or replaces their
 * connections to see which answers, pushes, states and session ends result. Each test calls
 * `startRoom` first, since it sets the shared `server` whose address the clients need. `member`
 * then makes a client that is not yet open, with arrays that record its pushes and states, while
 * `ends` records the sessions the hub has ended. The clients gather in the shared `clients`, and
 * after each test they are closed before the server.
 */
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { WebSocket } from 'ws';
import { SignallingHub, SignallingRefusal, type EndReason } from '../local-cloud/hubs/signalling';
import { Rates } from '../local-cloud/rates';
import { serveHub, useNodeSockets, type HubServer } from '../../tests/support/hub-server';
import { SignallingClient, type SignallingState } from './client';
import { SILENCE_MS } from './wire';

let server: HubServer;
const clients: SignallingClient[] = [];

beforeAll(useNodeSockets);
afterEach(async () => {
  vi.useRealTimers();
  // `splice(0)` also empties the shared list, so the next test starts with no clients.
  clients.splice(0).forEach((client) => client.close());
  await server.close();
});

/** Everybody hears what anybody says. */
async function startRoom() {
  const ends: [string, EndReason][] = [];
  // The type is written out because `say` uses `hub` inside its own initializer, where TypeScript
  // can't infer it.
  const hub: SignallingHub<{ said: number[] }> = new SignallingHub({
    path: '/local/room',
    greeting: 'enter',
    replacedEvent: 'removed',
    rates: new Rates(),
    graceMs: 500,
    admit(data) {
      if (data.secret !== 'open') throw new SignallingRefusal(70001, 'Wrong secret');
      return { key: data.name, state: { said: [] as number[] } };
    },
    greet: (session) => `Hello ${session.key}`,
    operations: {
      say(session, { number }) {
        session.state.said.push(number);
        for (const other of hub.sessions()) if (other !== session) other.push('said', number);
        // The count shows a lost or doubled run: the nth `say` of a session must be answered with
        // n.
        return session.state.said.length;
      },
    },
    ended: (session, reason) => ends.push([session.key, reason]),
    log: (_level, text) => expect.fail(text),
  });
  server = await serveHub(hub);
  return { hub, ends };
}

function member(name: string, secret = 'open') {
  const heard: number[] = [];
  const states: SignallingState[] = [];
  const client = new SignallingClient({
    address: server.address,
    greeting: () => ({ op: 'enter', data: { name, secret } }),
    onPush: (event, data) => event === 'said' && heard.push(data),
    onState: (state) => states.push(state),
  });
  clients.push(client);
  return { client, heard, states };
}

test('nothing is lost, doubled or mixed up when either side loses its connection', async () => {
  const { hub, ends } = await startRoom();
  const speaker = member('speaker');
  const listener = member('listener');
  expect(await speaker.client.open()).toBe('Hello speaker');
  await listener.client.open();

  const answers: Promise<number>[] = [];
  for (let number = 1; number <= 200; number++) {
    answers.push(speaker.client.request('say', { number }));
    if (number === 50) hub.drop('listener', 0);
    // The answers on their way are lost, and some of the requests.
    if (number === 120) hub.drop('speaker', 0);
    if (number % 10 === 0) await new Promise((done) => setTimeout(done, 1));
    // Without `waits` a request made during the break would reject at once. Those sent before it
    // stay pending and are sent again after the handshake.
    if (!speaker.client.connected) await vi.waitUntil(() => speaker.client.connected);
  }
  const expected = Array.from({ length: 200 }, (_, index) => index + 1);
  expect(await Promise.all(answers)).toEqual(expected);
  await vi.waitUntil(() => listener.heard.length >= 200);
  expect(listener.heard).toEqual(expected);
  expect(listener.states).toEqual(['disconnected', 'connecting', 'connected']);
  expect(ends).toEqual([]);
});

test('a refused greeting, a request without a connection and an unknown operation are errors', async () => {
  await startRoom();
  await expect(member('thief', 'guess').client.open()).rejects.toMatchObject({ code: 70001 });
  const { client } = member('early');
  await expect(client.request('say', {})).rejects.toMatchObject({ code: 2801 });
  await client.open();
  // A name that every plain object inherits must not pass for an operation.
  await expect(client.request('constructor')).rejects.toMatchObject({ code: 60001 });
});

test('during a break a request fails at once, or waits for the connection to come back', async () => {
  const { hub } = await startRoom();
  const { client } = member('patient');
  await client.open();
  hub.drop('patient', 0.1);
  await vi.waitUntil(() => !client.connected);
  await expect(client.request('say', { number: 1 })).rejects.toMatchObject({ code: 2801 });
  // Answered with 1, not 2: the request before it was rejected without being queued, so the
  // session has heard only this number.
  expect(await client.request('say', { number: 2 }, { waits: true })).toBe(1);
});

test('a newer client of the same member replaces the older one, however late that one reconnects', async () => {
  const { hub, ends } = await startRoom();
  const older = member('anna');
  await older.client.open();
  await member('anna').client.open();
  await vi.waitUntil(() => older.states.length > 0);
  expect(older.states).toEqual(['replaced']);

  // One absence is shorter than the grace time of 500 ms, the other longer.
  for (const secondsAway of [0.1, 0.8]) {
    const away = member('ben');
    await away.client.open();
    hub.drop('ben', secondsAway);
    const newer = member('ben');
    // A client doesn't retry a first connection that fails, so `open` itself is repeated until it
    // succeeds.
    await vi.waitFor(() => newer.client.open(), { interval: 60 });
    await vi.waitUntil(() => away.states.includes('replaced'));
    expect(newer.client.connected).toBe(true);
    newer.client.close();
    await vi.waitUntil(() => hub.sessionOf('ben') === undefined);
  }
  // How often the two take turns before that depends on who is back first.
  expect(ends.filter(([, reason]) => reason === 'left')).toHaveLength(2);
});

test.each([
  ['older', 'newer'],
  ['newer', 'older'],
])(
  'after a restart of the hub the newer client goes on, also when the %s one is back first',
  async (...order) => {
    await startRoom();
    // The hub has told them so before.
    const clients = { older: member('anna'), newer: member('anna') };
    // A `since` above 0 makes the handshake say `returns`, as from a client logged in earlier; 2
    // is the later login.
    Object.assign(clients.older.client, { since: 1 });
    Object.assign(clients.newer.client, { since: 2 });
    for (const which of order) await clients[which as 'older' | 'newer'].client.open().catch(() => {});
    await vi.waitUntil(() => !clients.older.client.connected);
    expect(clients.newer.client.connected).toBe(true);
  },
);

test('on a line that has fallen silent a request fails in time, or lasts until the connection is back', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] });
  await startRoom();
  const { client, states } = member('patient');
  await client.open();
  const line = vi.spyOn(WebSocket.prototype, 'send').mockImplementation(() => {});
  // The expectation is attached before the clock moves, so that the rejection finds a handler.
  const failing = expect(client.request('say', { number: 1 })).rejects.toMatchObject({ code: 2801 });
  const lasting = client.request('say', { number: 2 }, { lasts: true });
  // 15 s go beyond the 10 s time-out that rejects the first request, and reach the limit at which
  // the client gives up the line.
  vi.advanceTimersByTime(SILENCE_MS);
  await failing;
  line.mockRestore();
  // `waitUntil` also moves the faked clock, which lets the reconnection timer fire. The answer is
  // 1 because the rejected request is not sent again.
  expect(await vi.waitUntil(() => lasting)).toBe(1);
  expect(states).toEqual(['disconnected', 'connecting', 'connected']);
});

test('a new session is known as new although the answer that began it was lost', async () => {
  const { hub } = await startRoom();
  const begun: boolean[] = [];
  const client = new SignallingClient({
    address: server.address,
    greeting: () => ({ op: 'enter', data: { name: 'anna', secret: 'open' } }),
    onPush: () => {},
    onGreeted: (_answer, resumed) => void begun.push(!resumed),
  });
  clients.push(client);
  await client.open();
  const { send } = WebSocket.prototype;
  const line = vi.spyOn(WebSocket.prototype, 'send').mockImplementation(function (this: WebSocket, text) {
    // The answer to the handshake is the text with "Hello": its connection is cut instead of
    // sending it.
    if (String(text).includes('Hello')) this.terminate();
    else send.call(this, text, {});
  });
  const before = hub.sessionOf('anna')!;
  hub.drop('anna', 0);
  // Ending the session makes the next handshake begin a new one, whose answer is then lost.
  hub.end(before, 'broken');
  await vi.waitUntil(() => hub.sessionOf('anna'));
  line.mockRestore();
  await vi.waitUntil(() => client.connected);
  // The lost handshake never reached `onGreeted`, so the second entry is from the later one, which
  // must still be told that the session is new.
  expect(begun).toEqual([true, true]);
});

test('a member leaves at once on purpose, and after the grace time when the connection broke', async () => {
  const { hub, ends } = await startRoom();
  const polite = member('polite');
  const lost = member('lost');
  await Promise.all([polite.client.open(), lost.client.open()]);
  // Away for longer than the 500 ms of grace, so the session ends before the member returns.
  hub.drop('lost', 1);
  polite.client.close();
  await vi.waitUntil(() => ends.length === 1);
  expect(ends).toEqual([['polite', 'left']]);
  await vi.waitUntil(() => lost.states.includes('connected'));
  expect(ends).toEqual([
    ['polite', 'left'],
    ['lost', 'broken'],
  ]);
});
