/*
 * Checks when the gate closes and opens, with fake time and a volume that the test sets between
 * the steps.
 */
import { expect, test, vi } from 'vitest';
import type { LevelMeter } from './level';
import { VoiceGate } from './voice-gate';

test('sound rests after two quiet seconds and comes back with the first loud moment', () => {
  vi.useFakeTimers();
  let volume = 60;
  const changed = vi.fn();
  const gate = new VoiceGate({ volume: () => volume } as LevelMeter, changed);
  gate.setActive(true);
  vi.advanceTimersByTime(5000);
  volume = 5;
  // The gate closes once more than 2000 ms have passed since the last loud look: 1900 is too
  // short, 2100 is enough.
  vi.advanceTimersByTime(1900);
  expect(gate.isClosed).toBe(false);
  vi.advanceTimersByTime(200);
  expect(gate.isClosed).toBe(true);
  volume = 40;
  vi.advanceTimersByTime(20);
  expect(gate.isClosed).toBe(false);
  expect(changed).toHaveBeenCalledTimes(2);
  gate.setActive(false);
  vi.useRealTimers();
});
