// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { LIVE, openLive } from '../../testing/open-live';
import { useBackground } from './use-background';

test('after a break the background is the one that a colleague has chosen meanwhile', async () => {
  // The server gives colours as decimal numbers: 1579039 is 0x18181f, and 16777215 further down is
  // 0xffffff.
  let background_value = '1579039';
  const { im, enter } = openLive({
    answers: { [`${LIVE}background_info`]: () => ({ background_color: { background_value, state: 2 } }) },
  });
  const { background, leave } = enter(() => ({ background: useBackground() }));
  const colour = () => background.value.backgroundColor;
  await vi.waitFor(() => expect(colour()).toBe('#18181f'));
  background_value = '16777215';
  // Changing the answer alone reaches nobody; entering the room again is what makes the background
  // be asked for anew.
  im.hear('txIm-enter-room');
  await vi.waitFor(() => expect(colour()).toBe('#ffffff'));
  leave();
});
