/*
 * Feeds logins and connection states to `Readiness` by hand and compares the order of the events
 * it raises. Fake timers stand in for the deferred SDK_READY and the grace time, so a minute
 * passes at once. Most expectations slice off the events of the set-up.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Readiness } from './readiness';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function setUp() {
  const raised: string[] = [];
  // Network changes are recorded by their state, other events by name. SDK_READY has no data,
  // hence the check before `in`.
  const readiness = new Readiness((name, data) => raised.push(data && 'state' in data ? data.state : name));
  return { readiness, raised };
}

test('each login is followed by its own "ready", in a later turn', () => {
  const { readiness, raised } = setUp();
  readiness.loggedIn();
  expect(raised).toEqual([]);
  vi.advanceTimersByTime(1);
  readiness.loggedIn();
  vi.advanceTimersByTime(1);
  expect(raised).toEqual(['SDK_READY', 'SDK_READY']);
});

// The break cancels the deferred SDK_READY, so "connected" has to raise it: the status is still
// "due" then.
test('a login whose connection breaks at once still becomes ready', () => {
  const { readiness, raised } = setUp();
  readiness.loggedIn();
  readiness.connectionChanged('disconnected');
  readiness.connectionChanged('connecting');
  readiness.connectionChanged('connected');
  expect(raised).toEqual(['disconnected', 'connecting', 'SDK_READY', 'connected']);
});

test('a long break is told once, and "ready" comes before "connected"', () => {
  const { readiness, raised } = setUp();
  readiness.loggedIn();
  vi.advanceTimersByTime(1);
  readiness.connectionChanged('disconnected');
  readiness.connectionChanged('connecting');
  // Long enough for the grace timer to fire, which raises SDK_NOT_READY before the connection
  // returns.
  vi.advanceTimersByTime(60_000);
  readiness.connectionChanged('connected');
  expect(raised.slice(1)).toEqual(['disconnected', 'connecting', 'SDK_NOT_READY', 'SDK_READY', 'connected']);
});

test('a session lost in a short break is reported like a long break', () => {
  const { readiness, raised } = setUp();
  // Has no effect before the first SDK_READY, since there is no ready state to lose.
  readiness.sessionLost();
  readiness.loggedIn();
  vi.advanceTimersByTime(1);
  readiness.connectionChanged('disconnected');
  readiness.connectionChanged('connecting');
  // Raises SDK_NOT_READY at once and cancels the grace timer, so the minute that follows adds no
  // second one.
  readiness.sessionLost();
  vi.advanceTimersByTime(60_000);
  readiness.connectionChanged('connected');
  expect(raised.slice(1)).toEqual(['disconnected', 'connecting', 'SDK_NOT_READY', 'SDK_READY', 'connected']);
});

test('a signature that no longer counts is a lasting error until the next login', () => {
  const { readiness, raised } = setUp();
  readiness.loggedIn();
  vi.advanceTimersByTime(1);
  readiness.connectionChanged('disconnected');
  readiness.connectionChanged('connecting');
  // Raises the error first, then SDK_NOT_READY, and leaves no timer running. The network state
  // stays "connecting", which is why the next login also reports "connected".
  readiness.connectionChanged('refused', { code: 70001, message: '' });
  vi.advanceTimersByTime(60_000);
  readiness.loggedIn();
  vi.advanceTimersByTime(1);
  expect(raised.slice(3)).toEqual(['ERROR', 'SDK_NOT_READY', 'SDK_READY', 'connected']);
});
