// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest';
import { BOARD_HEADERS, type SyncRecord } from '../wire';
import { History } from './history';

// The stubbed `fetch` is global, so it has to go after each test.
afterEach(() => vi.unstubAllGlobals());

// The first POST carries `old` and gets 403; `askBoard` then renews the signature and posts the
// same body again.
test('what is drawn after the signature has ended is stored with a new one', async () => {
  const stored: string[] = [];
  vi.stubGlobal('fetch', async (_address: string, { headers, body }: RequestInit) => {
    const signature = (headers as Record<string, string>)[BOARD_HEADERS.signature];
    if (signature !== 'new') return new Response('{}', { status: 403 });
    stored.push(String(body));
    return Response.json({});
  });
  const access = { server: 'http://cloud', classId: '1', appId: '1', userId: 'lt_1', signature: 'old' };
  const onRefused = vi.fn();
  const history = new History({ ...access, renewSign: async () => 'new' }, onRefused);
  history.write({ seq: ['a', 1] } as SyncRecord);
  // `write` sends only after its 150 ms pause, hence the waiting. A single entry shows that the
  // refused attempt stored nothing.
  await vi.waitFor(() => expect(stored).toEqual(['{"records":[{"seq":["a",1]}]}']));
  history.close();
  // The 403 stays inside `askBoard`: `send` sees only the second answer's 200.
  expect(onRefused).not.toHaveBeenCalled();
});
