// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest';
import { refusal } from '@foundation/testing/page-stage';
import { toast } from '@foundation/ui/toast/toast';
import { openLive } from '../../testing/open-live';
import type { AnnouncedLive } from './announced-lives';
import { useAnnouncedLives } from './use-announced-lives';

const HOME = '/_alive/client/preview/';
const preview = { alive_id: 'l_2', preview_id: 'l_2', title: 'Poems' } as AnnouncedLive;
afterEach(() => toast.closeAll());

/**
 * Opens the composable in a faked live. Answers are given by their short names and get HOME put
 * before them; order records when the dialog closes and when the message goes out.
 */
function open(answers: Record<string, () => unknown> = {}) {
  const given = Object.entries(answers).map(([name, answer]) => [HOME + name, answer]);
  const order: string[] = [];
  const { asked, enter } = openLive({
    answers: Object.fromEntries(given),
    services: { quorvoTim: { sendNormalIm: async () => void order.push('sent') } },
  });
  return { asked, order, ...enter(() => useAnnouncedLives(() => order.push('closed'))) };
}

// The flags come as strings or as numbers. With push on there is no warning; with push off the
// live switch decides which of the two texts appears.
test.each([
  [{ is_person_message_push: 'true', live_switch_state: '1' }, ''],
  [{ is_person_message_push: 0, live_switch_state: 1 }, '服务号'],
  [{ is_person_message_push: 0, live_switch_state: 0 }, '直播通知'],
])('reminders that are set up as %j', async (config, text) => {
  const { warning, asked } = open({ get_config: () => config });
  await vi.waitFor(() => expect(asked(`${HOME}get_config`)).toHaveLength(1));
  await vi.waitFor(() => expect(warning.value).toContain(text));
  // Every string contains "", so the check above would pass for the first case even with a
  // warning; this one demands that it is empty.
  expect(warning.value === '').toBe(text === '');
});

test('lives that could not be added stay chosen; the next try leads back to the list', async () => {
  // Read at each request, so changing it later turns the refusal into a success.
  let isDown = true;
  const create = () => {
    if (isDown) throw refusal(500, 'Busy');
  };
  const { show, choose, chosen, add, source, asked } = open({ create });
  show('others');
  // Choosing a live again takes it back: l_3 is chosen twice and drops out, l_2 three times and
  // stays.
  for (const alive_id of ['l_2', 'l_3', 'l_3', 'l_2', 'l_2']) choose({ ...preview, alive_id });
  await add();
  expect([source.value, [...chosen.value]]).toEqual(['others', ['l_2']]);
  isDown = false;
  await add();
  expect([source.value, chosen.value.size]).toEqual(['announced', 0]);
  // Index 1 is the second request, which shows that the retry sent the choice kept from the failed
  // one.
  expect(asked(`${HOME}create`)[1]).toMatchObject({ 'buz_data[preview_ids][0]': 'l_2' });
});

test('the dialog gives way before the message is sent', async () => {
  const { send, order } = open();
  send(preview);
  // Both entries go into one shared array, so this compares their order and not just that both
  // happened.
  await vi.waitFor(() => expect(order).toEqual(['closed', 'sent']));
});
