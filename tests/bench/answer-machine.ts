/*
 * Measures how one page copes when answers of a whole class come in within five seconds. The page
 * gets a bundled script, is asked for 500 students first and then answered; the times it returns
 * become the median and the longest frame.
 */
import type * as AnswerPage from '../support/answer-page';
import { median, type Bench } from '../support/bench';
import { startTestPages } from '../support/pages';
import { bundleViews } from '../support/views';

declare const answerPage: typeof AnswerPage;

const STUDENTS = 500;
const ANSWERING_MS = 5000;

/** A very large class answers at once. */
const bench: Bench = async () => {
  const pages = await startTestPages();
  try {
    const page = await pages.open({
      script: await bundleViews('tests/support/answer-page.ts', 'answerPage'),
    });
    await page.evaluate((count) => answerPage.ask(count), STUDENTS);
    const works = await page.evaluate(([count, time]) => answerPage.answerAll(count, time), [
      STUDENTS,
      ANSWERING_MS,
    ] as const);
    // Counted in the page after all answering is over: 497 counted answers give 3 lost, and 0 is
    // the aim.
    const lost = STUDENTS - (await page.evaluate(() => answerPage.counted()));
    return [
      { what: `${STUDENTS} answers in ${ANSWERING_MS / 1000} s: lost`, figure: lost, unit: '', aim: 'none' },
      { what: '  frame', figure: median(works), unit: 'ms' },
      { what: '  longest frame', figure: Math.max(...works), unit: 'ms', aim: 'under 50 ms' },
    ];
  } finally {
    await pages.close();
  }
};
export default bench;
