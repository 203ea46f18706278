/*
 * Measures chat delay through a local server with two pages: one calls, and the other sends each
 * text straight back. The caller takes the time of the whole round trip and halves it. Both pages
 * have to be in the group, and the echo has to be listening, before the first call, since the
 * caller waits for each answer without a time limit.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { startLocalCloud } from '../../platform/local-cloud/server';
import { median, type Bench } from '../support/bench';
import type { enterGroups, ImMember } from '../support/im-member';
import { bundleForPage, startTestPages } from '../support/pages';

declare const support: { enterGroups: typeof enterGroups };
declare let member: ImMember;

const APP_ID = '1';
const ROOM = '1';
const WARM_UP = 20;
const MESSAGES = 100;
/** The server takes ten messages a second from each member. */
const PAUSE_MS = 110;

/** How long a chat message takes from one client to another. */
const bench: Bench = async () => {
  const dataFolder = await mkdtemp(join(tmpdir(), 'im-bench-'));
  const cloud = await startLocalCloud({ port: 0, dataFolder });
  const pages = await startTestPages();
  const script = await bundleForPage('tests/support/im-member.ts', 'support');

  async function enter(userId: string): Promise<Page> {
    const userSig = cloud.services.signatures.sign(APP_ID, userId);
    const page = await pages.open({ script });
    await page.evaluate(
      async ([account, room]) => {
        // Kept as a global of the page, because the functions evaluated later look for it there.
        member = await support.enterGroups(account, room);
      },
      [{ server: cloud.origin, appId: APP_ID, userId, userSig }, ROOM] as const,
    );
    return page;
  }

  try {
    const echo = await enter('lu_1');
    const caller = await enter('lt_1');
    await echo.evaluate((room) => {
      member.client.on('MESSAGE_RECEIVED', ({ data: [message] }) => {
        // Only texts are sent back. The caller does not reply to what it receives, so one call
        // leads to one echo.
        if (message?.type === 'TIMTextElem') void member.say(room, message.payload.text);
      });
    }, ROOM);
    // The warm-up is cut off before sorting. Afterwards the order of arrival is gone, and the slow
    // first calls could no longer be told apart.
    const times = (await caller.evaluate(callAndWait, [ROOM, WARM_UP + MESSAGES, PAUSE_MS] as const))
      .slice(WARM_UP)
      .sort((a, b) => a - b);
    // The second row reads index 98 of the 100 sorted times, which has 98 times before it.
    return [
      { what: 'message from one page to another', figure: median(times), unit: 'ms', aim: 'under 10 ms' },
      { what: 'the same, 98 of 100 are faster', figure: times[Math.floor(MESSAGES * 0.98)]!, unit: 'ms' },
    ];
  } finally {
    // The pages go before the server they are connected to, and the folder goes last, when the
    // server no longer uses it.
    await pages.close();
    await cloud.close();
    await rm(dataFolder, { recursive: true });
  }
};
export default bench;

/** Runs in the page, so it can use nothing from outside: half the way there and back, so that one clock measures both. */
async function callAndWait([room, count, pauseMs]: readonly [string, number, number]): Promise<number[]> {
  let answered = () => {};
  member.client.on('MESSAGE_RECEIVED', () => answered());
  const times: number[] = [];
  while (times.length < count) {
    // The resolver is put in place before the message is sent, so even an immediate answer finds
    // it. The single listener above calls whichever resolver is current.
    const answer = new Promise<void>((resolve) => (answered = resolve));
    const start = performance.now();
    void member.say(room, 'ping');
    await answer;
    // A round trip of 12 ms counts as 6.
    times.push((performance.now() - start) / 2);
    // Since the echo answers once for each call, this pause holds both members to about nine
    // messages a second.
    await new Promise((resolve) => setTimeout(resolve, pauseMs));
  }
  return times;
}
