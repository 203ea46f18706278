// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { effectScope, shallowRef } from 'vue';
import { useAttention } from './use-attention';

test('the keyboard opens a tile’s actions until it leaves the tile; a press alone doesn’t hold them open', () => {
  document.body.innerHTML = '<li tabindex="0"><button></button></li><input />';
  const tile = document.querySelector('li')!;
  const button = document.querySelector('button')!;
  // The composable asks the target for `:focus-visible`; the stub answers instead, true for the
  // keyboard and false for a press.
  const isByKeyboard = vi.spyOn(button, 'matches').mockReturnValue(true);
  const scope = effectScope();
  const hasAttention = scope.run(() => useAttention(shallowRef(tile)))!;
  // The listeners sit on the tile, so events from the button must bubble to reach them.
  const move = (type: string, from: Element, relatedTarget: Element) =>
    from.dispatchEvent(new FocusEvent(type, { bubbles: true, relatedTarget }));

  move('focusin', button, tile);
  expect(hasAttention.value).toBe(true);
  // `relatedTarget` is where the focus goes. The tile contains itself, so this move stays inside
  // and attention holds.
  move('focusout', button, tile);
  expect(hasAttention.value).toBe(true);
  move('focusout', button, document.querySelector('input')!);
  expect(hasAttention.value).toBe(false);
  isByKeyboard.mockReturnValue(false);
  move('focusin', button, tile);
  expect(hasAttention.value).toBe(false);
  scope.stop();
});
