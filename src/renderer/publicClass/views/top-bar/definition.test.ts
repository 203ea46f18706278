// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { toast } from '@foundation/ui';
import { openLive } from '../../testing/open-live';
import { useDefinition } from './use-definition';

// The flag decides both the wording and the kind of toast: information while the choice is still
// to take effect, success once it holds.
test.each([
  ['presents', false, '清晰度已切换为：流畅'],
  ['looks on', true, '清晰度“流畅”将在你开播后生效'],
])('a teacher who %s reads when the chosen definition holds', async (_who, isUntold, text) => {
  const told = vi.spyOn(toast, isUntold ? 'info' : 'success');
  // The change succeeds in both rows, so only the flag can make the difference.
  const definition = { isUntold, change: async () => true };
  const { changeQuality, leave } = openLive({ services: { definition } }).enter(useDefinition);
  await changeQuality(0);
  expect(told).toHaveBeenCalledExactlyOnceWith(text);
  leave();
});
