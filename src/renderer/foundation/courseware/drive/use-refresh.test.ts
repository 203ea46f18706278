// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { ref } from 'vue';
import { setPageStage } from '../../testing/page-stage';
import { toast } from '../../ui';
import { useRefresh } from './use-refresh';

test('a refresh takes back its own last notice, not one that waits for an answer', async () => {
  setPageStage();
  const question = toast.error({ message: 'The class is not recorded', button: 'Try again' });
  const said = vi.spyOn(toast, 'success');
  const refresh = useRefresh(async () => true, ref(''));
  await refresh();
  // This press closes the first one's notice, even if it comes within the pause and is refused
  // itself.
  await refresh();
  // The spy calls through, so its first result is the real notice of the first press.
  expect([question.visible, said.mock.results[0]!.value.visible]).toEqual([true, false]);
});
