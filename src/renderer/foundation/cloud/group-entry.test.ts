/*
 * Plays a room's way into its groups with a fake messaging client and fake time. The tests raise
 * the client's events, `GroupEntry` answers them, and `told` notes what it reports in order. Each
 * test begins with an opened entry of two groups that has not logged in.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ImEventName, ImEvents } from '@platform/im/contract';
import { GroupEntry } from './group-entry';

const NO_NETWORK = { code: 2801, message: 'No connection' };
const BUSY = { code: 10002, message: 'Busy' };
const MEMBER = { code: 10013, message: 'Already a member' };

class FakeClient {
  private readonly handlers = new Map<string, (event: object) => void>();
  login = vi.fn(async () => ({}));
  logout = vi.fn(async () => ({}));
  joinGroup = vi.fn(async (_group: object) => ({ data: { status: 'JOIN_STATUS_SUCCESS' } }));
  /**
   * One handler for each name is enough, as the entry subscribes once; after `off` an event
   * reaches nobody.
   */
  on = (name: string, handler: (event: object) => void) => void this.handlers.set(name, handler);
  off = (name: string) => void this.handlers.delete(name);
  async raise<Name extends ImEventName>(name: Name, data?: ImEvents[Name]): Promise<void> {
    this.handlers.get(name)?.({ name, data });
    // Moves no time, but lets the promises that the event has started settle before the test
    // looks.
    await vi.advanceTimersByTimeAsync(0);
  }
}

let client: FakeClient;
let entry: GroupEntry;
let told: string[];

beforeEach(async () => {
  vi.useFakeTimers();
  client = new FakeClient();
  entry = new GroupEntry({ createImClient: async () => client as never });
  told = [];
  for (const name of ['joined', 'lost', 'replaced'] as const) entry.on(name, () => told.push(name));
  entry.on('failed', (step) => told.push(`no ${step}`));
  // Does a room's part: a new login whenever one is due. A failed one has planned its successor
  // before it rejects, so the rejection is dropped here.
  entry.on('loginDue', () => void entry.login(async () => 'new').catch(() => {}));
  await entry.open({ userId: 'lt_1', groupIds: ['1', '2'], sdkAppId: 1 });
});
afterEach(() => vi.useRealTimers());

test('a failed login is tried again with a new signature, until the room is left', async () => {
  client.login.mockRejectedValue(NO_NETWORK);
  await expect(entry.login(() => 'old')).rejects.toBe(NO_NETWORK);
  // Long enough for two more tries but not for a third, which makes three logins.
  await vi.advanceTimersByTimeAsync(2000 + 4000);
  const account = (userSig: string) => [{ userID: 'lt_1', userSig }];
  expect(client.login.mock.calls).toEqual([account('old'), account('new'), account('new')]);
  await entry.logout();
  await vi.advanceTimersByTimeAsync(60_000);
  expect([client.login.mock.calls.length, entry.state]).toEqual([3, 'logout']);
});

test('all groups are joined, after a failure by itself, and at once when the network is back', async () => {
  // The first round uses up two answers: group 1 is busy, group 2 counts as joined. In the second
  // round group 1 has no network and group 2 succeeds, so both rounds fail.
  client.joinGroup
    .mockRejectedValueOnce(BUSY)
    .mockRejectedValueOnce(MEMBER)
    .mockRejectedValueOnce(NO_NETWORK);
  await client.raise('SDK_READY');
  await vi.advanceTimersByTimeAsync(2000);
  expect([told, entry.state]).toEqual([['no join', 'no join'], 'ready']);
  // The first event starts the third round at once, calls five and six; the second finds nothing
  // planned and adds no call.
  for (let time = 0; time < 2; time += 1) await client.raise('NET_STATE_CHANGE', { state: 'connected' });
  expect([told.slice(2), entry.state, client.joinGroup.mock.calls.length]).toEqual([['joined'], 'joined', 6]);
});

test('a member who is replaced while his signature has run out does not come back', async () => {
  await client.raise('SDK_READY');
  await client.raise('ERROR', { code: 70001, message: 'The signature has expired' });
  // Must cancel the login that the error has just planned, or the two clients would go on
  // replacing each other.
  await client.raise('KICKED_OUT');
  await vi.advanceTimersByTimeAsync(60_000);
  expect([told, client.login.mock.calls.length]).toEqual([['joined', 'no service', 'replaced'], 0]);
});

test('whoever leaves while he joins is not in the room afterwards', async () => {
  // Holds both groups' answers back until the test calls `join`, so that `logout` comes in
  // between.
  let join = () => {};
  const joining = new Promise<{ data: { status: string } }>(
    (resolve) => (join = () => resolve({ data: { status: 'JOIN_STATUS_SUCCESS' } })),
  );
  client.joinGroup.mockReturnValue(joining);
  await client.raise('SDK_READY');
  await entry.logout();
  join();
  await vi.advanceTimersByTimeAsync(0);
  expect([told, entry.state]).toEqual([[], 'logout']);
});
