/*
 * Plays whole screenshots against a test client, with messages sent in the name of the pages. The
 * test drives both sides: the class asks, the overlay reports ready, hands over a picture and
 * closes. What counts is which window hears what, in which order, and that no overlay stays
 * behind.
 */
import { afterEach, expect, test } from 'vitest';
import { startTestClient, type TestClient } from '../testing/start-test-client';

let client: TestClient;
afterEach(() => client.stop());

const SHOT = { name: 'screenCapture' };

test('each class gets its own screenshots, and is back when its overlays have gone', async () => {
  client = await startTestClient();
  const { shell } = client;
  for (const picture of ['first', 'second']) {
    await shell.message('entrance', 'createBigClass', 'entrance');
    const room = shell.window('bigClass');
    // Not awaited, because start() returns only once the overlays are destroyed, which the
    // messages below bring about.
    void shell.message('bigClass', 'open', SHOT);
    await expect
      .poll(() => shell.window('screenCapture').sent)
      .toEqual([['showCapture', true, expect.anything()]]);
    const overlay = shell.window('screenCapture');
    expect(overlay.isVisible()).toBe(false);
    await shell.message('screenCapture', 'captureReady');
    expect(overlay.isVisible()).toBe(true);

    await shell.message('screenCapture', 'getCaptureData', picture);
    await shell.message('screenCapture', 'close', { ...SHOT, type: 'hide' });
    // The picture goes out while the screenshot still runs; captureEnded follows from the finally
    // block of start().
    expect(room.sent.slice(-2)).toEqual([['getCaptureData', picture], ['captureEnded']]);
    expect(overlay.isDestroyed()).toBe(true);
    await shell.message('bigClass', 'close', { name: 'bigClass' });
    expect(shell.opened.filter((window) => !window.isDestroyed() && window.options.overlay)).toEqual([]);
  }
});

test('a screenshot that no window asked for becomes a file, and the class hears of it', async () => {
  client = await startTestClient();
  const { shell } = client;
  await shell.message('entrance', 'createBigClass', 'entrance');
  const room = shell.window('bigClass');
  void shell.message('bigClass', 'capture', { type: 'init' });
  await expect
    .poll(() => shell.window('screenCapture').sent)
    .toEqual([['showCapture', false, expect.anything()]]);
  const overlay = shell.window('screenCapture');
  // The download event settles the overlay's promise in choose(), whose finally block then
  // destroys the overlays.
  overlay.emit('download', { state: 'completed', fileName: 'Capture-1.png' });
  expect(room.sent).toContainEqual(['captureSaved', true]);
  await expect.poll(() => overlay.isDestroyed()).toBe(true);
});
