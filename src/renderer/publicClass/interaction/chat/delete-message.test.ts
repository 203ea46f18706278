// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { confirm } from '@foundation/ui';
import { openLive } from '../../testing/open-live';
import { deleteMessage } from './delete-message';

vi.mock('@foundation/ui/overlays/confirm', () => ({ confirm: vi.fn() }));

// A rejected question means no, and an answer of undefined a plain yes. The list also fixes the
// order: the message goes before its author is muted.
test.each([
  ['no', () => Promise.reject(), []],
  ['yes', async () => undefined, ['recall c']],
  ['yes, and mute', async () => 'moreButtonClick' as const, ['recall c', 'mute u_li']],
])('the answer “%s” decides what becomes of a message and its author', async (_what, answer, expected) => {
  vi.mocked(confirm).mockImplementation(answer);
  const done: string[] = [];
  // Each call writes down its name and id, so that `expected` shows a missing, needless or
  // misplaced one.
  const moderation = {
    recall: async (id: string) => void done.push(`recall ${id}`),
    mute: async ({ id }: { id: string }) => void done.push(`mute ${id}`),
  };
  const { services } = openLive({ services: { moderation, notices: {} } });
  await deleteMessage(services, 'c', { id: 'u_li', name: 'Li' });
  expect(done).toEqual(expected);
});
