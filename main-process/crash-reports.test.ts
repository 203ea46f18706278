/*
 * Starts a test client with fetch replaced by a spy, then checks which crash reports it posts and
 * which settings it leaves behind. Each test calls collectReports before the client starts,
 * because the report about a killed run goes out during the start itself.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { startTestClient, type TestClient } from './testing/start-test-client';

let client: TestClient;
afterEach(async () => {
  await client.stop();
  vi.restoreAllMocks();
});

/** Page and message of every report. */
function collectReports() {
  const send = vi.spyOn(globalThis, 'fetch').mockImplementation(async () => new Response());
  return () =>
    send.mock.calls.map(([, options]) => {
      const { page, message } = JSON.parse(String(options!.body));
      return [page, message];
    });
}

test('a run that was killed in a live is reported by the next one, which can close its rooms', async () => {
  const reports = collectReports();
  // A stored isRunning stands for a run that never got as far as clearing it.
  client = await startTestClient({ settings: { isRunning: true, isDisableClosePublicClass: 1 } });
  expect(reports()).toEqual([['main', 'The previous run ended unexpectedly']]);
  expect([client.setting('isDisableClosePublicClass'), client.setting('isCrashPublicClass')]).toEqual([
    0,
    true,
  ]);
});

test('crashes of pages and of the browser are reported, a normal end is not', async () => {
  const reports = collectReports();
  client = await startTestClient();
  client.shell.window('entrance').emit('gone', 'oom');
  client.shell.events.emit('ended', 'SIGSEGV');
  expect(reports()).toEqual([
    ['entrance', expect.stringContaining('oom')],
    ['browser', expect.stringContaining('SIGSEGV')],
  ]);
  // The 'ended' handler clears the mark after a crash too, so the next start does not report the
  // same end again.
  expect(client.setting('isRunning')).toBeUndefined();
});
