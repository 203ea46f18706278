/*
 * Tries the interaction tools from both ends on a running test platform: a teacher opens a tool's
 * page and presses its buttons over HTTP, while viewers watch the live and answer. All tests share
 * one platform and one login, so the state is reset before each. What viewers see of the forms may
 * lag behind a press, hence the waiting around those checks.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { useNodeSockets } from '../../../../../tests/support/hub-server';
import { watchLive } from '../../../../../tests/support/live/watcher';
import type { SignallingClient } from '../../../../signalling/client';
import { startTestPlatform, type TestPlatform, type TestUser } from '../../../test-platform';

const LIVE = { alive_id: 'live_1', app_id: 'demoshop', user_id: 'u_t1' };

let platform: TestPlatform;
let host: TestUser;
const clients: SignallingClient[] = [];
beforeAll(async () => {
  useNodeSockets();
  platform = await startTestPlatform();
  host = await platform.login('13800000001');
});
afterAll(() => platform.close());
beforeEach(async () => {
  // `splice(0)` empties the list while handing over its clients. The draw test counts on nobody
  // from an earlier test still being online.
  clients.splice(0).forEach((client) => client.close());
  await platform.hook('reset', {});
});

async function watch() {
  const { client, now, ask } = await watchLive(platform.cloud.origin, LIVE.alive_id);
  clients.push(client);
  return {
    forms: () => now().forms,
    answer: (form_id: string, choices: unknown = []) => ask('answer_form', { form_id, choices }),
    history: () => ask('history'),
  };
}

async function open(tool: string) {
  // English is asked for because the checks below match English texts.
  const { url } = await host.get('_alive/client/live_tool_page', { ...LIVE, tool }, { language: 'en' });
  return {
    url,
    text: async () => (await fetch(url)).text(),
    press: async (act: 'send' | 'end', form: string, round: number) => {
      const body = new URLSearchParams({ act, form, round: String(round) });
      // `fetch` follows the redirect after a successful press, so this is the text of the page
      // drawn anew. A refused press answers directly, with the problem in the page.
      return (await fetch(url, { method: 'POST', body })).text();
    },
  };
}

test('viewers answer a vote once, the teacher sees the figures, and nobody else opens the page', async () => {
  const [anna, ben] = [await watch(), await watch()];
  const page = await open('vote');
  expect((await fetch(`${page.url}x`)).status).toBe(404);
  // Both presses name round 0. Whichever comes first makes it round 1, and the other then changes
  // nothing.
  await Promise.all([page.press('send', 'v_1', 0), page.press('send', 'v_1', 0)]);
  const kept = (await anna.history()).filter(({ content_type }: any) => content_type === 81);
  expect(kept).toHaveLength(1);

  // In turn: no answer, an index past the options, an index as text, and no list at all.
  for (const choices of [[], [3], ['0'], 'x']) {
    await expect(anna.answer('v_1', choices)).rejects.toThrow('answer every question');
  }
  await anna.answer('v_1', [0]);
  // Accepted without an error but not counted: the figures below have both viewers on the first
  // option.
  await anna.answer('v_1', [1]);
  await ben.answer('v_1', [0]);
  expect(await page.text()).toMatch(/2 taking part.*2 · 100%.*0 · 0%/s);

  await page.press('end', 'v_1', 1);
  await vi.waitFor(() => expect(anna.forms()).toMatchObject([{ form_id: 'v_1', ended: true, answer: [0] }]));
  // Takes a new viewer, as one who has already answered would get no refusal.
  await expect((await watch()).answer('v_1', [1])).rejects.toThrow('over');
});

test('a red packet is shared out to the last fen, and the late get none', async () => {
  const viewers = [await watch(), await watch(), await watch()];
  await (await open('red_packet')).press('send', 'r_2', 0);
  const [first, second, late] = viewers as [(typeof viewers)[0], (typeof viewers)[0], (typeof viewers)[0]];
  await first.answer('r_2');
  await second.answer('r_2');
  await expect(late.answer('r_2')).rejects.toThrow('over');
  await vi.waitFor(() => {
    const parts = [first, second].map(({ forms }) => forms()[0]?.answer?.[0] ?? 0);
    expect(parts.every((part) => part > 0)).toBe(true);
    // The second taker gets all that is left, so the sum holds for every random first share.
    expect(parts[0]! + parts[1]!).toBe(1800);
  });
});

test('a draw needs somebody to win', async () => {
  const page = await open('prize');
  expect(await page.press('send', 'p_1', 0)).toContain('no one to win');
  await watch();
  // The refused draw has started no round, so round 0 is still right.
  expect(await page.press('send', 'p_1', 0)).toContain('Winner');
});

test('what nobody has ended ends with the live', async () => {
  const viewer = await watch();
  await (await open('red_packet')).press('send', 'r_2', 0);
  await vi.waitFor(() => expect(viewer.forms()).toMatchObject([{ ended: false }]));
  await host.get('_alive/client/manual_stop', LIVE);
  // Nobody has taken a share, so this end comes from the state of the live alone.
  await vi.waitFor(() => expect(viewer.forms()).toMatchObject([{ ended: true }]));
  await expect(viewer.answer('r_2')).rejects.toThrow('over');
});
