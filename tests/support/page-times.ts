import type { Page } from 'playwright-core';
import { inTime } from './until';

/** Times by the machine's clock, which all pages share: milliseconds since the epoch. */

/** When the page's next picture shows what the selector finds, or shows it no longer. */
export const timeShown = (page: Page, selector: string, isThere = true): Promise<number> =>
  inTime(
    `${selector} ${isThere ? 'appears' : 'goes'}`,
    page.evaluate(
      ([wanted, is]) =>
        new Promise<number>((resolve) => {
          const look = () => {
            const isSo = (document.querySelector(wanted) !== null) === is;
            if (isSo) setTimeout(() => resolve(performance.timeOrigin + performance.now()));
            else requestAnimationFrame(look);
          };
          look();
        }),
      [selector, isThere] as const,
    ),
  );

/** When a video in the element shows its first picture. */
export const timePicture = (page: Page, selector: string): Promise<number> =>
  inTime(
    `a picture in ${selector}`,
    page.evaluate(
      (place) =>
        new Promise<number>((resolve) => {
          const look = () => {
            const videos = [...document.querySelectorAll<HTMLVideoElement>(`${place} video`)];
            const isSeen = videos.some(({ readyState, currentTime }) => readyState > 2 && currentTime > 0);
            if (isSeen) setTimeout(() => resolve(performance.timeOrigin + performance.now()));
            else requestAnimationFrame(look);
          };
          look();
        }),
      selector,
    ),
  );

/** When the element stands in another place of the page than now. */
export const timeMoved = (page: Page, selector: string): Promise<number> =>
  inTime(
    `${selector} moves`,
    page.evaluate((wanted) => {
      const place = () => JSON.stringify(document.querySelector(wanted)?.getBoundingClientRect());
      const before = place();
      return new Promise<number>((resolve) => {
        const look = () => {
          if (place() === before) requestAnimationFrame(look);
          else setTimeout(() => resolve(performance.timeOrigin + performance.now()));
        };
        look();
      });
    }, selector),
  );

/** Presses a button; gives when. */
export const press = (page: Page, selector: string): Promise<number> =>
  page.evaluate((wanted) => {
    const button = document.querySelector<HTMLElement>(wanted);
    if (!button) throw new Error(`There is no ${wanted}`);
    const time = performance.timeOrigin + performance.now();
    button.click();
    return time;
  }, selector);

declare let framesAfter: number[];

/** What `act` does with mouse or keyboard: milliseconds from each event to the end of the frame after it. */
export async function timeFrames(page: Page, event: string, act: () => Promise<unknown>): Promise<number[]> {
  await page.evaluate((type) => {
    const times: number[] = [];
    const note = ({ timeStamp }: Event) =>
      requestAnimationFrame(() => setTimeout(() => times.push(performance.now() - timeStamp)));
    Object.assign(window, { framesAfter: times });
    document.addEventListener(type, note, true);
  }, event);
  await act();
  await page.waitForTimeout(500);
  return page.evaluate(() => framesAfter);
}

declare let longFrames: number[];

/** Frames whose work took more than 50 ms, while `act` runs. */
export async function watchFrames<Result>(page: Page, act: Promise<Result>): Promise<[number[], Result]> {
  await page.evaluate(() => {
    const found: number[] = [];
    Object.assign(window, { longFrames: found });
    new PerformanceObserver((list) =>
      found.push(...list.getEntries().map(({ duration }) => duration)),
    ).observe({
      type: 'long-animation-frame',
    });
  });
  const result = await act;
  return [await page.evaluate(() => longFrames.splice(0)), result];
}
