/*
 * Checks the order of handlers, and that removing one during an event disturbs neither that event
 * nor the later handlers.
 */
import { expect, test } from 'vitest';
import { TinyEventEmitter } from './emitter';

test('handlers run in their order until they are removed', () => {
  const emitter = new TinyEventEmitter<{ said: [text: string] }>();
  const heard: string[] = [];
  const first = (text: string) => heard.push(`first ${text}`);
  const stop = emitter.on('said', first);
  emitter.once('said', (text) => heard.push(`once ${text}`));
  // Ends `first` in the middle of event "a". `last` still hears "a", since the loop runs over the
  // old list.
  emitter.on('said', () => stop());
  emitter.on('said', (text) => heard.push(`last ${text}`));

  emitter.emit('said', 'a');
  emitter.emit('said', 'b');
  expect(heard).toEqual(['first a', 'once a', 'last a', 'last b']);

  emitter.once('said', first);
  // Removal by handler also reaches a `once` registration that hasn't run yet.
  emitter.removeListener('said', first);
  emitter.emit('said', 'c');
  expect(heard.at(-1)).toBe('last c');
  expect(heard).toHaveLength(5);
});
