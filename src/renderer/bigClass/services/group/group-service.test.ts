/*
 * Tests the group service from the outside: a faked client raises the events of the messaging
 * service, and the tests look at what is emitted or reported. The entry between the two is not
 * mocked, so a test enters the room before it raises anything. Each test gets its own client,
 * store and service.
 */
import { createPinia, setActivePinia } from 'pinia';
import { beforeEach, expect, test, vi } from 'vitest';
import { bigClassKpiReport } from '@foundation/reports';
import { installFakeShell } from '@foundation/testing/fake-shell';
import type { ImEventName, ImEvents } from '@platform/im/contract';
import type { RoomOptions } from '../room-options';
import { GroupService } from './group-service';

// Replaces the whole module, so `ErrorTypes` has to be given too: the service reads
// `ErrorTypes.IM` when it reports an error.
vi.mock('@foundation/reports', () => ({
  bigClassKpiReport: vi.fn(),
  reportError: vi.fn(),
  ErrorTypes: { IM: 10000 },
}));
vi.mock('@foundation/reports/error-monitor', () => ({ captureCause: vi.fn() }));

class FakeClient {
  private readonly handlers = new Map<string, (event: object) => void>();
  login = async () => ({});
  joinGroup = vi.fn(async () => ({ data: { status: 'JOIN_STATUS_SUCCESS' } }));
  /**
   * One handler for each name; a later one takes the place of the earlier.
   */
  on = (name: string, handler: (event: object) => void) => void this.handlers.set(name, handler);
  raise<Name extends ImEventName>(name: Name, data: ImEvents[Name]): void {
    // An event that nobody has registered for is dropped silently.
    this.handlers.get(name)?.({ name, data });
  }
}

let client: FakeClient;
let group: GroupService;

beforeEach(() => {
  installFakeShell();
  setActivePinia(createPinia());
  client = new FakeClient();
  group = new GroupService({ createImClient: async () => client as never }, async () => 'new');
});

/**
 * Room 7001 and user lt_1 are the addresses by which the messages below count as meant for this
 * client or not.
 */
const enter = () =>
  group.enterRoom({ userId: 'lt_1', roomId: '7001', sdkInfo: { sdkAppId: 1, userSig: 's' } } as RoomOptions);

const custom = { type: 'TIMCustomElem', conversationType: 'CONV_GROUP', from: 'lu_1' };
const order = { description: '12', extension: 'custom-system-message', data: '{}' };
const drawing = { description: '', extension: 'TXWhiteBoardExt', data: '{"value":{"operator":"lt_1"}}' };
const notice = {
  type: 'TIMGroupSystemNoticeElem',
  payload: { userDefinedField: '{"stateType":"class_over"}' },
};
// Each row holds a name, a message and the names of the events that it must cause, in order; an
// empty list means that the message is ignored.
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
  // Set after entering, so that only events caused by the message are counted.
  const emit = vi.spyOn(group, 'emit');
  client.raise('MESSAGE_RECEIVED', [message as never]);
  // Nothing is awaited after the raise, so even a drawing has to be passed on synchronously.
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
  // Both messages come in one batch, and the listener throws on the first. The order behind it
  // must still arrive.
  client.raise('MESSAGE_RECEIVED', messages as never);
  expect(heard).toHaveBeenCalledTimes(1);
});

test('a join that fails is reported, and so is the next try once the network is back', async () => {
  await enter();
  // Fails one join only; the next one gets the usual success.
  client.joinGroup.mockRejectedValueOnce({ code: 2801 });
  client.raise('SDK_READY', undefined as never);
  const reported = () => vi.mocked(bigClassKpiReport).mock.calls.map(([{ api_msg }]) => api_msg);
  await vi.waitFor(() => expect(reported()).toContain('joinRoom失败'));
  expect(reported()).toContain('joinGroup失败');
  // The new try waits for the network, so it must not be reported yet.
  expect(reported()).not.toContain('重新加入房间');
  client.raise('NET_STATE_CHANGE', { state: 'connected' });
  await vi.waitFor(() => expect(reported()).toContain('joinRoom成功'));
  // The room is joined by now, so another sign of the network must not start a third try: the
  // count stays at one.
  client.raise('NET_STATE_CHANGE', { state: 'connected' });
  expect(reported().filter((one) => one === '重新加入房间')).toHaveLength(1);
});
