/*
 * Puts links on a stubbed connection whose state never changes and lets fake time pass, to see
 * whether silence is reported as a failure.
 */
import { expect, test, vi } from 'vitest';
import { Link } from './link';

test.each([
  ['to which the other side says nothing is made anew', 'new', 1],
  ['that stands is left alone', 'connected', 0],
])('a connection %s', (_which, connectionState, failures) => {
  vi.useFakeTimers();
  vi.stubGlobal(
    'RTCPeerConnection',
    class {
      connectionState = connectionState;
      close() {}
    },
  );
  const onFailed = vi.fn();
  const open = () => new Link({ onFailed } as unknown as ConstructorParameters<typeof Link>[0]);
  open();
  // Must stop its timer, or the first case would count two failures.
  open().close();
  vi.advanceTimersByTime(60_000);
  expect(onFailed).toHaveBeenCalledTimes(failures);
  vi.useRealTimers();
});
