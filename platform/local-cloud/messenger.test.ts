/*
 * Checks that a throwing listener of the relay doesn't stop those registered after it, for
 * departures as well as for messages.
 */
import { expect, test, vi } from 'vitest';
import type { RoomMessenger } from './contract';
import { createMessengerRelay } from './messenger';

test('an area that fails keeps neither departures nor messages from the others', () => {
  const log = vi.fn();
  const { relay, connect } = createMessengerRelay(log);
  const heard: string[] = [];
  const fail = () => {
    throw new Error('broken');
  };
  relay.onGone(fail);
  relay.onGone((_appId, _groupId, userId) => heard.push(`${userId} left`));
  relay.onMessage(fail);
  relay.onMessage((_appId, { ID }) => heard.push(ID));
  let leave: Parameters<RoomMessenger['onGone']>[0] = fail;
  // The fake has only `onGone`, the one method that `connect` calls. It captures the relay's own
  // listener, through which the test then reports a departure.
  connect({ onGone: (listener: typeof leave) => void (leave = listener) } as RoomMessenger);

  leave('1', 'room', 'anna', true);
  relay.passedOn('1', { ID: 'message' } as Parameters<typeof relay.passedOn>[1]);
  expect(heard).toEqual(['anna left', 'message']);
  expect(log).toHaveBeenCalledTimes(2);
});
