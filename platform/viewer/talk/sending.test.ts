/*
 * Follows one message over three sessions that share a single `unsent` map: it fails in the first,
 * stands as failed in the second and is sent from there, and is absent from the third.
 */
import { expect, test, vi } from 'vitest';
import type { ImClient } from '@platform/im';
import type { ViewerEntry } from '../wire';
import type { TalkLine, Unsent } from './lines';
import { createSending } from './sending';

test('what a viewer has written while the server was away stands in the talk of his next session, and can be sent', async () => {
  const entry = { account: {}, viewer: { user_id: 'u_1' }, token: '' } as ViewerEntry;
  const unsent: Unsent = new Map();
  const begin = (sendMessage: () => Promise<unknown>) => {
    const lines: TalkLine[] = [];
    const client = { createTextMessage: () => ({}), sendMessage } as unknown as ImClient;
    return { lines, ...createSending(client, entry, unsent, (line) => lines.push(line)) };
  };
  await begin(() => Promise.reject(new Error('No connection'))).say('Why?', true);

  const next = begin(() => Promise.resolve());
  expect(next.lines).toMatchObject([{ text: 'Why?', state: 'failed' }]);
  next.sendAgain(next.lines[0]!);
  // `sendAgain` returns before the delivery has ended, so the cleared state has to be awaited.
  await vi.waitFor(() => expect(next.lines[0]!.state).toBeUndefined());
  expect(begin(() => Promise.resolve()).lines).toEqual([]);
});
