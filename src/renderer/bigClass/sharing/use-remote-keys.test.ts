// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { effectScope, ref } from 'vue';
import { useRemoteKeys } from './use-remote-keys';

test('each key goes either to the student or to the control that has the focus here', () => {
  // The div plays the picture; its tabindex lets a script focus it. One button stands before it
  // and one behind, so F6 has a wrong target to pass over.
  document.body.innerHTML = '<button></button><div tabindex="-1"></div><button id="next"></button>';
  vi.spyOn(Element.prototype, 'getClientRects').mockReturnValue([new DOMRect()] as never);
  const picture = document.querySelector('div')!;
  const send = vi.fn();
  const scope = effectScope();
  scope.run(() => useRemoteKeys(ref(picture), () => true, send));
  const heardHere = vi.fn();
  window.addEventListener('keydown', heardHere);
  /** Whether it still does something here. */
  const type = (key: string, more?: KeyboardEventInit) => {
    // Without cancelable, preventDefault would have no effect and dispatchEvent would return true
    // for every key.
    const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...more });
    return document.activeElement!.dispatchEvent(event);
  };

  picture.focus();
  expect([type('Shift'), type('A', { keyCode: 65, shiftKey: true }), type('Tab', { keyCode: 9 })]).toEqual([
    false,
    false,
    false,
  ]);
  // Three keys were taken but two sent: Shift alone stays here and travels with the A.
  expect(send.mock.calls).toMatchObject([[{ keyCode: 65, shift: true }], [{ keyCode: 9, shift: false }]]);
  expect(heardHere).not.toHaveBeenCalled();

  type('F6');
  expect(document.activeElement!.id).toBe('next');
  expect(type('Enter')).toBe(true);
  expect(send).toHaveBeenCalledTimes(2);

  // With the focus on the body, the next key returns it to the picture and is sent as the third.
  (document.activeElement as HTMLElement).blur();
  expect(type('Tab', { keyCode: 9 })).toBe(false);
  expect(send).toHaveBeenCalledTimes(3);
  scope.stop();
  vi.restoreAllMocks();
});
