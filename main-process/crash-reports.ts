/*
 * Posts crash reports and keeps the stored isRunning mark, by which a start recognises that the
 * run before it never reached 'ended'. The mark is read first, then set for this run, and cleared
 * when the shell ends. Every source of crashes goes through report, which handles its own
 * failures, so callers need not await it.
 */
import { maskSecrets } from '@common/masking';
import { serviceAddresses } from '@common/environment';
import { CLIENT_VERSION } from '@common/pages';
import type { Client } from './client';

const TIMEOUT_MS = 10_000;
const MAXIMUM_PER_RUN = 20;

/**
 * Reports crashes of pages, the browser and the main process to the error monitoring. A killed main process is
 * reported at the next start.
 */
export function startCrashReports(client: Client): void {
  const { shell, windows, store, config, print } = client;
  let sent = 0;

  async function report(crashed: string, error: unknown): Promise<void> {
    // Counted before sending, so failed posts use up the limit too; the 21st call returns without
    // a request.
    if (++sent > MAXIMUM_PER_RUN) return;
    const { name, message, stack = '' } = error instanceof Error ? error : new Error(String(error));
    const body = { name, message, stack, page: crashed, logger: 'crash', version: CLIENT_VERSION };
    try {
      const address = serviceAddresses(config.read(['environment', 'platform'])).errorMonitor;
      await fetch(address, {
        method: 'POST',
        body: JSON.stringify(maskSecrets(body)),
        signal: AbortSignal.timeout(TIMEOUT_MS),
      });
    } catch (failure) {
      print('warn', `A crash report was not sent: ${failure}`);
    }
  }

  if (store.getSingleData('isRunning')) {
    // Close guards of rooms that were open then would block the new windows.
    const isLiveOpen = store.getSingleData('isDisableClosePublicClass');
    store.setData({ isDisableCloseBigClass: 0, isDisableClosePublicClass: 0 });
    if (isLiveOpen) store.setData({ isCrashPublicClass: true });
    void report('main', 'The previous run ended unexpectedly');
  }
  // Has to follow the check above, which would otherwise find this run's own mark and report a
  // crash at every start.
  store.setData({ isRunning: true });

  const reportOwnError = (error: Error) => void report('main', error);
  process.on('uncaughtException', reportOwnError);
  windows.on('gone', (page, reason) => void report(page, `The page has crashed: ${reason}`));
  shell.on('ended', (crash) => {
    if (crash) void report('browser', `The browser has crashed: ${crash}`);
    process.off('uncaughtException', reportOwnError);
    store.clearData('isRunning');
  });
}
