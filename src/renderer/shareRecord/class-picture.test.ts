/*
 * Runs the real recorder in a browser page, because it needs media APIs that the page provides.
 * The picture source gives nothing at first and a red JPEG later; the recording is then played
 * back and its colour sampled at the beginning and the end.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { bundleForPage, startTestPages, type TestPages } from '../../../tests/support/pages';

/**
 * Type only: the value is the global under which the bundle is loaded into the page.
 */
declare const recorder: typeof import('./class-picture');

let pages: TestPages;
beforeAll(async () => {
  pages = await startTestPages();
});
afterAll(() => pages.close());

test('a class whose window gives no picture yet is recorded, and seen as soon as it does', async () => {
  const page = await pages.open({
    script: await bundleForPage('src/renderer/shareRecord/class-picture.ts', 'recorder'),
  });
  const colours = await page.evaluate(async () => {
    const settings = { width: 320, height: 180, fps: 15, videoBitrate: 600_000 };
    const canvas = new OffscreenCanvas(320, 180);
    const context = canvas.getContext('2d', { willReadFrequently: true })!;
    context.fillStyle = 'red';
    context.fillRect(0, 0, 320, 180);
    const file = await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.8 });
    const red = new Uint8Array(await file.arrayBuffer());
    let isPainted = false;
    const picture = new recorder.ClassPicture(settings, () => (isPainted ? red : undefined));
    const media = new MediaRecorder(new MediaStream([picture.track]), { mimeType: 'video/webm;codecs=vp8' });
    const pieces: Blob[] = [];
    media.ondataavailable = ({ data }) => pieces.push(data);
    media.start();
    // Returns only after the wait for a first picture has run out and the black frame has been
    // written.
    await picture.start();
    await new Promise((done) => setTimeout(done, 1500));
    isPainted = true;
    await new Promise((done) => setTimeout(done, 1000));
    // The handler is set before `stop()`, and the last data arrives before the stop event, so
    // `pieces` is complete afterwards.
    const stopped = new Promise((done) => (media.onstop = done));
    media.stop();
    await stopped;
    picture.stop();

    const video = document.createElement('video');
    video.src = URL.createObjectURL(new Blob(pieces));
    const colour = async (event: string) => {
      await new Promise((done) => video.addEventListener(event, done, { once: true }));
      context.clearRect(0, 0, 320, 180);
      context.drawImage(video, 0, 0, 320, 180);
      // Compares the red channel of one pixel with a threshold, since lossy coding does not keep
      // exact values.
      return context.getImageData(9, 9, 1, 1).data[0]! > 128 ? 'red' : 'black';
    };
    void video.play();
    // The samples are taken in order: the first time update, then the end.
    return [await colour('timeupdate'), await colour('ended')];
  });
  expect(colours).toEqual(['black', 'red']);
});
