import { createPinia, setActivePinia } from 'pinia';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { installFakeShell } from '@foundation/testing/fake-shell';
import type { ImEventName, ImEvents } from '@platform/im/contract';
import type { RoomOptions } from '../room-options';
import { GroupService } from './group-service';

vi.mock('@foundation/reports', () => ({
  bigClassKpiReport: vi.fn(),
  reportError: vi.fn(),
  ErrorTypes: { IM: 10000 },
}));

const NO_NETWORK = { code: 2801, message: 'No connection' };

class FakeClient {
  private readonly handlers = new Map<string, (event: object) => void>();
  login = vi.fn().mockResolvedValue({ code: 0, data: {} });
  logout = vi.fn().mockResolvedValue({ code: 0, data: {} });
  joinGroup = vi.fn().mockResolvedValue({ code: 0, data: { status: 'JOIN_STATUS_SUCCESS' } });
  updateMyProfile = vi.fn().mockResolvedValue({});
  on = (name: string, handler: (event: object) => void) => void this.handlers.set(name, handler);
  off = (name: string) => void this.handlers.delete(name);
  async raise<Name extends ImEventName>(name: Name, data: ImEvents[Name]): Promise<void> {
    this.handlers.get(name)?.({ name, data });
    await vi.advanceTimersByTimeAsync(0);
  }
}

let client: FakeClient;
let group: GroupService;
let entries: boolean[];

beforeEach(() => {
  vi.useFakeTimers();
  installFakeShell();
  setActivePinia(createPinia());
  client = new FakeClient();
  group = new GroupService({ createImClient: async () => client as never }, async () => 'new');
  entries = [];
  group.on('txIm-enter-room', (entered) => entries.push(entered));
});
afterEach(() => vi.useRealTimers());

const enter = () =>
  group.enterRoom({ userId: 'lt_1', roomId: '7001', sdkInfo: { sdkAppId: 1, userSig: 's' } } as RoomOptions);

test('a login without network is tried again, until the class is left', async () => {
  client.login.mockRejectedValue(NO_NETWORK);
  await enter();
  await vi.advanceTimersByTimeAsync(2000);
  expect([client.login.mock.calls.length, entries]).toEqual([2, [false, false]]);
  const leaving = group.logout();
  await vi.advanceTimersByTimeAsync(60_000);
  await leaving;
  expect(client.login).toHaveBeenCalledTimes(2);
});

test('a group that could not be joined is joined when the network is back, as often as it takes', async () => {
  client.joinGroup.mockRejectedValueOnce(NO_NETWORK).mockRejectedValueOnce(NO_NETWORK);
  await enter();
  await client.raise('SDK_READY', undefined);
  for (let time = 0; time < 3; time += 1) await client.raise('NET_STATE_CHANGE', { state: 'connected' });
  expect([client.joinGroup.mock.calls.length, entries]).toEqual([3, [false, false, true]]);
});

test('a group that the server refuses at first is joined without a break of the network', async () => {
  client.joinGroup.mockRejectedValueOnce({ code: 10002, message: 'Busy' });
  await enter();
  await client.raise('SDK_READY', undefined);
  await vi.advanceTimersByTimeAsync(60_000);
  expect([client.joinGroup.mock.calls.length, entries]).toEqual([2, [false, true]]);
});

const custom = { type: 'TIMCustomElem', conversationType: 'CONV_GROUP', from: 'lu_1' };
const order = { description: '12', extension: 'custom-system-message', data: '{}' };
const drawing = { description: '', extension: 'TXWhiteBoardExt', data: '{"value":{"operator":"lt_1"}}' };
const notice = {
  type: 'TIMGroupSystemNoticeElem',
  payload: { userDefinedField: '{"stateType":"class_over"}' },
};
test.each([
  ['an order', { ...custom, to: '7001', payload: order }, ['txIm-get-customMsg']],
  ['an order of another room', { ...custom, to: '7002', payload: order }, []],
  [
    'a private order',
    { ...custom, conversationType: 'CONV_C2C', to: 'lt_1', payload: order },
    ['txIm-get-customMsg'],
  ],
  ['a drawing', { ...custom, to: '7001', payload: drawing }, ['boardSyncDataReceived']],
  ['an unreadable drawing', { ...custom, to: '7001', payload: { ...drawing, data: '{' } }, []],
  ['the end of the class', { ...notice, to: '7001' }, ['class-class-over']],
  ['the end of another class', { ...notice, to: '7002' }, []],
])('%s: %#', async (_what, message, heard) => {
  await enter();
  const emit = vi.spyOn(group, 'emit');
  await client.raise('MESSAGE_RECEIVED', [message as never]);
  expect(emit.mock.calls.map(([name]) => name)).toEqual(heard);
});

test('a message that a listener fails on does not cost the next one', async () => {
  await enter();
  group.on('class-class-over', () => {
    throw new Error('Not now');
  });
  const heard = vi.fn();
  group.on('txIm-get-customMsg', heard);
  const messages = [
    { ...notice, to: '7001' },
    { ...custom, to: '7001', payload: order },
  ];
  await client.raise('MESSAGE_RECEIVED', messages as never);
  expect(heard).toHaveBeenCalledTimes(1);
});
