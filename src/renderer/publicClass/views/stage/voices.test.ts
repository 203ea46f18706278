// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest';
import { openLive, OWN_ID } from '../../testing/open-live';
import { useSpeaker, useVoiceLevel } from './use-voices';

// Both tests fake the clock, so the real one is put back even after a failure.
afterEach(() => vi.useRealTimers());

test('a microphone shows its own level, and none once nobody reports any more', () => {
  vi.useFakeTimers();
  const { av, enter } = openLive();
  const { own, student } = enter(() => ({ own: useVoiceLevel(OWN_ID), student: useVoiceLevel('student') }));
  const levels = () => [own.value, student.value];
  // The engine gives the own sound no name.
  av.emit(
    'volumes',
    new Map([
      ['', 42],
      ['student', 88],
    ]),
  );
  // Levels are rounded to tens: 42 gives 40 and 88 gives 90.
  expect(levels()).toEqual([40, 90]);
  av.emit('volumes', new Map([['', 42]]));
  // Somebody missing from a new report falls to 0 at once, without waiting for the timeout.
  expect(levels()).toEqual([40, 0]);
  // Longer than the 600 ms after which a level resets itself.
  vi.advanceTimersByTime(1000);
  expect(levels()).toEqual([0, 0]);
});

test('nobody speaks once nobody reports any more', () => {
  vi.useFakeTimers();
  const { av, enter } = openLive();
  const { speaker } = enter(() => ({ speaker: useSpeaker() }));
  av.emit(
    'volumes',
    new Map([
      ['', 10],
      ['student', 88],
    ]),
  );
  // The first report is taken at once, and 88 is above both the other level and the threshold of
  // 20.
  expect(speaker.value).toBe('student');
  // Beyond the 2500 ms for which levels are kept; then the map is empty and nobody is loudest.
  vi.advanceTimersByTime(3000);
  expect(speaker.value).toBeUndefined();
});
