import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { median, type Bench, type BenchRow } from '../support/bench';
import { openClassroom } from '../support/classroom';
import { pageOf, startClient } from '../support/client';

const TIMES = 7;
const PAUSE_MS = 300;

/** From the press in the course home until the board stands and the own picture moves. */
async function enterRoom(): Promise<number> {
  const folder = await mkdtemp(join(tmpdir(), 'room-bench-'));
  const client = startClient(folder, '--debug-port=0', '--test-screen');
  try {
    const home = await pageOf(client, 'entrance');
    await home.frameLocator('#login_container iframe').getByRole('button').click();
    await home.getByRole('button', { name: '我知道了' }).click();
    await home.getByRole('button', { name: '班课' }).click();
    const lesson = home.locator('article', { hasText: '一元一次方程的应用' }).first();
    const button = lesson.getByRole('button', { name: '进入教室' });
    await button.waitFor();
    const pressed = performance.now();
    await button.click();
    const room = await pageOf(client, 'bigClass');
    await room.getByText('新建白板').waitFor();
    await room.waitForFunction(() =>
      [...document.querySelectorAll('video')].some(
        ({ readyState, currentTime }) => readyState > 2 && currentTime > 0,
      ),
    );
    return performance.now() - pressed;
  } finally {
    client.process.kill();
    await client.ended;
    await rm(folder, { recursive: true, force: true });
  }
}

/** Runs in the teacher's page: presses a button of the left bar, and tells when. */
function press(label: string): number {
  const button = [...document.querySelectorAll<HTMLElement>('button')].find((one) =>
    one.textContent.includes(label),
  );
  if (!button) throw new Error(`No button ${label}`);
  const time = Date.now();
  button.click();
  return time;
}

/** Runs in the student's page: when the drawing tools come or go. */
const nextChange = () =>
  new Promise<number>((resolve) => {
    const hasRight = () => document.querySelector('#right-bar-part-1 .tools') !== null;
    const before = hasRight();
    const observer = new MutationObserver(() => {
      if (hasRight() === before) return;
      observer.disconnect();
      resolve(Date.now());
    });
    observer.observe(document.body, { subtree: true, childList: true });
  });

/** Runs in the page: milliseconds from a press to the picture after it. */
const nextFrame = (label: string) =>
  new Promise<number>((resolve) => {
    const button = [...document.querySelectorAll<HTMLElement>('button')].find((one) =>
      one.textContent.includes(label),
    );
    const begin = performance.now();
    button?.click();
    requestAnimationFrame(() => setTimeout(() => resolve(performance.now() - begin)));
  });

async function repeat(measure: () => Promise<number>, page: Page): Promise<number> {
  const times: number[] = [];
  for (let count = 0; count < TIMES; count++) {
    times.push(await measure());
    await page.waitForTimeout(PAUSE_MS);
  }
  return median(times);
}

/** A class of two on this machine. */
const bench: Bench = async () => {
  const rows: BenchRow[] = [
    { what: 'from "enter the classroom" to board and own picture', figure: await enterRoom(), unit: 'ms' },
  ];
  const classroom = await openClassroom('--members=teacher,student', '--test-screen');
  try {
    const teacher = await classroom.page('teacher', 'bigClass');
    const student = await classroom.page('student', 'bigClass');
    await teacher.getByRole('button', { name: '上课' }).dispatchEvent('click');
    await teacher.getByRole('button', { name: '确定' }).dispatchEvent('click');
    await teacher.getByRole('button', { name: '下课' }).waitFor();
    await student.getByText(/^00:00:/).waitFor();
    const rightChange = await repeat(async () => {
      const change = student.evaluate(nextChange);
      await student.evaluate(() => 0);
      const pressed = await teacher.evaluate(press, '画板授权');
      return (await change) - pressed;
    }, teacher);
    rows.push(
      {
        what: "a right: teacher's press to its effect at the student",
        figure: rightChange,
        unit: 'ms',
        aim: 'under 100',
      },
      {
        what: 'opening a panel of the room: next frame',
        figure: await repeat(() => teacher.evaluate(nextFrame, '工具箱'), teacher),
        unit: 'ms',
        aim: 'under 50',
      },
    );
    return rows;
  } finally {
    await classroom.end();
  }
};
export default bench;
