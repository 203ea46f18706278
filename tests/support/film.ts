/*
 * Makes a short looping film out of one still picture. A browser page does the scaling and JPEG
 * encoding on a canvas and returns the frames as base64 text; joined end to end as bytes, they
 * form the MJPEG file.
 */
import { readFile, writeFile } from 'node:fs/promises';
import type { Browser } from 'playwright-core';

/** A person before a wall. */
const PORTRAIT = new URL('../support/portrait.mjpeg', import.meta.url).pathname;
const FRAMES = 24;

/** Writes a film for the browser's fake camera: the portrait enlarged, and moving a little. */
export async function writeFilm(
  browser: Browser,
  path: string,
  width: number,
  height: number,
): Promise<void> {
  const page = await browser.newPage();
  const portrait = (await readFile(PORTRAIT)).toString('base64');
  const frames = await page.evaluate(
    async ([picture, count, across, down]) => {
      const source = await createImageBitmap(await (await fetch(`data:image/jpeg;base64,${picture}`)).blob());
      const canvas = Object.assign(document.createElement('canvas'), { width: across, height: down });
      const context = canvas.getContext('2d')!;
      return Array.from({ length: count }, (_, index) => {
        // At a width of 640 the sway is at most 16 pixels: 0 at frame 0, 16 at frame 6, -16 at
        // frame 18. Frame 24 would equal frame 0, so the loop has no jump.
        const sway = (across / 40) * Math.sin((2 * Math.PI * index) / count);
        // Drawn a tenth too large, the picture overlaps each side by 32 pixels at that width, so
        // the sway never bares an edge.
        context.drawImage(source, sway - across / 20, -down / 20, across * 1.1, down * 1.1);
        return canvas.toDataURL('image/jpeg', 0.9).split(',')[1]!;
      });
    },
    [portrait, FRAMES, width, height] as const,
  );
  await page.close();
  await writeFile(path, Buffer.concat(frames.map((frame) => Buffer.from(frame, 'base64'))));
}
