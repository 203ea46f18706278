/*
 * Checks the emitter's order of calls, its removal of one-time listeners and its warning about too
 * many listeners.
 */
import { expect, test, vi } from 'vitest';
import { SocketEventEmitter } from './socket-event-emitter';

test('one-time listeners hear one event, and can be taken away by their own function', () => {
  const emitter = new SocketEventEmitter();
  const heard: string[] = [];
  const listener = (text: string) => heard.push(text);
  // Doesn't hear of its own addition, because "newListener" is raised before the listener joins
  // the list.
  emitter.on('newListener', (name) => heard.push(`new ${name}`));
  emitter.once('chat', listener);
  emitter.emit('chat', 'one');
  emitter.emit('chat', 'two');
  emitter.once('chat', listener);
  emitter.removeListener('chat', listener);
  emitter.emit('chat', 'three');
  expect(heard).toEqual(['new chat', 'one', 'new chat']);
  expect(() => emitter.on('chat', 'text' as never)).toThrow('addListener only takes instances of Function');
});

test('too many listeners are warned of once for each name', () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  const emitter = new SocketEventEmitter();
  for (let count = 1; count <= 12; count++) emitter.on('chat', () => {});
  // The 11th listener is the first above the limit of 10; the 12th adds no second warning.
  expect(log.mock.calls.map(([, count]) => count)).toEqual([11]);
  log.mockRestore();
});
