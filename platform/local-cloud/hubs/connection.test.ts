/*
 * Drives a `Connection` over a fake socket that holds back the callbacks of `send`, to check that
 * unread answers delay further requests without losing one.
 */
import { EventEmitter } from 'node:events';
import { expect, test, vi } from 'vitest';
import type { WebSocket } from 'ws';
import { Connection } from './connection';

test('requests wait while their client reads no answers, and none is lost', async () => {
  vi.useFakeTimers();
  const unread: (() => void)[] = [];
  const socket = Object.assign(new EventEmitter(), {
    send: (_text: string, read: () => void) => void unread.push(read),
    pause: vi.fn(),
    resume: vi.fn(),
  });
  let handled = 0;
  const connection = new Connection(socket as unknown as WebSocket, '', () => {
    handled += 1;
    connection.answer('x'.repeat(100_000));
  });
  for (let count = 0; count < 30; count += 1) socket.emit('message', 'history');
  await vi.advanceTimersByTimeAsync(10_000);
  // Ten answers make 1,000,000 unread characters, still under the limit of 1,048,576; the eleventh
  // passes it, so the twelfth request waits.
  expect(handled).toBe(11);
  for (let next = unread.shift(); next; next = unread.shift()) {
    next();
    await vi.advanceTimersByTimeAsync(1000);
  }
  expect(handled).toBe(30);
  vi.useRealTimers();
});
