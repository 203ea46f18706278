/*
 * Checks when `ImGroups` reports a user as gone: after a replacement it waits for the newer
 * session, and otherwise it tells at once. Fake timers stand for the waiting.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ImGroups, type ImSession } from './groups';
import { Session } from '../signalling-session';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function enter(groups: ImGroups, client: string): ImSession {
  const session: ImSession = new Session('1/anna', client, { appId: '1', userId: 'anna', groups: new Set() });
  groups.join(session, 'room');
  return session;
}

test('a user who goes on in another window is gone once, when that one has left too', () => {
  const gone: string[] = [];
  const groups = new ImGroups({ joined: () => {}, gone: (_app, _group, userId) => gone.push(userId) });
  // Looked up anew each time, since a group is deleted with its last member and created again.
  const group = () => groups.find('1', 'room')!;
  groups.leave(enter(groups, 'first'), group(), 'replaced');
  const second = enter(groups, 'second');
  vi.advanceTimersByTime(3_000);
  expect(gone).toEqual([]);
  // Reported at once; the minute after it shows that the first session's timer adds no second
  // report.
  groups.leave(second, group(), 'left');
  vi.advanceTimersByTime(60_000);
  expect(gone).toEqual(['anna']);

  // The other window never comes.
  groups.leave(enter(groups, 'third'), group(), 'replaced');
  vi.advanceTimersByTime(60_000);
  expect(gone).toEqual(['anna', 'anna']);
});
