/*
 * Checks with simulated time and a stubbed `fetch` that data arriving for one picture also keeps
 * another one waiting, and that complete silence ends in an error.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { fetchPicture } from './picture-files';

const MINUTE_MS = 60_000;

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('on a slow line pictures wait for their turn, on a dead one they are given up', async () => {
  vi.useFakeTimers();
  let slow!: ReadableStreamDefaultController;
  let answerNext!: (answer: Response) => void;
  const answers = [
    new Response(new ReadableStream({ start: (controller) => void (slow = controller) })),
    new Promise((resolve) => (answerNext = resolve)),
    new Promise(() => {}),
  ];
  vi.stubGlobal('fetch', () => answers.shift());

  const pictures = Promise.all(['slow', 'next'].map(fetchPicture));
  // Four parts, 0.9 minutes apart, take 3.6 minutes in all, yet no silence lasts a whole minute.
  for (const part of 'slow') {
    await vi.advanceTimersByTimeAsync(0.9 * MINUTE_MS);
    slow.enqueue(new TextEncoder().encode(part));
  }
  slow.close();
  answerNext(new Response('next'));
  expect((await pictures).map((file) => file?.size)).toEqual([4, 4]);

  // The expectation is attached before the clock moves, so the rejection finds a handler.
  const dead = expect(fetchPicture('dead')).rejects.toThrow('cannot be reached');
  await vi.advanceTimersByTimeAsync(1.1 * MINUTE_MS);
  await dead;
});
