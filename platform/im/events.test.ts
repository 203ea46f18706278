/*
 * Checks that a failing handler does not stop the others and that the context tells registrations
 * apart. The failing one is added first, so hearing "board" proves that the loop went on after the
 * throw.
 */
import { expect, test, vi } from 'vitest';
import { ImEventList } from './events';

test('a handler that fails keeps nobody else from hearing, and its error is not lost', () => {
  const reported = vi.fn();
  vi.stubGlobal('reportError', reported);
  const events = new ImEventList();
  const heard: string[] = [];
  // Not an arrow function, because `this` must be the context given to `add`.
  const hear = function (this: string) {
    heard.push(this);
  };
  events.add('KICKED_OUT', () => expect.fail('broken view'), undefined);
  for (const context of ['chat', 'board']) events.add('KICKED_OUT', hear, context);
  events.remove('KICKED_OUT', hear, 'chat');
  events.raise('KICKED_OUT', undefined);
  expect(heard).toEqual(['board']);
  expect(reported).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ message: 'broken view' }));
  vi.unstubAllGlobals();
});
