/*
 * Compares a live with fifty viewers before and during a flood of requests. The same look is taken
 * twice: ten of the viewers talk for twenty seconds while the host's frames are watched, which
 * gives long frames and message times together. The flood starts between the two looks, so their
 * difference is its effect on the host's picture and on ordinary viewers.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { median, type Bench, type BenchRow } from '../support/bench';
import { openLive, passDeviceTest } from '../support/classroom';
import { useNodeSockets } from '../support/hub-server';
import { enterGroups } from '../support/im-member';
import { Flood } from '../support/live/flood';
import { HOST } from '../support/live/selectors';
import { watchLive, type Watcher } from '../support/live/watcher';
import { press, watchFrames } from '../support/page-times';

const VIEWERS = 50;
const TEACHER = 'u_t1';
const LOOK_MS = 20_000;
/** Together the viewers say something so often. */
const WORDS_MS = 500;

/** The viewers talk, one after the other. Gives how long each message took. */
async function talk(viewers: Watcher[], server: string, milliseconds: number): Promise<number[]> {
  // Ten viewers are enough to talk; the others are only present. Each enters the group under the
  // account it already has from watching.
  const members = await Promise.all(
    viewers.slice(0, 10).map(async ({ account, viewer }) => {
      const user = { server, appId: account.app_id, userId: viewer.user_id, userSig: account.sign };
      return { ...(await enterGroups(user, account.group_id)), group: account.group_id };
    }),
  );
  const times: number[] = [];
  const end = performance.now() + milliseconds;
  for (let count = 0; performance.now() < end; count += 1) {
    // Goes round the ten members: message 0 and message 10 come from the same one.
    const { say, group } = members[count % members.length]!;
    const sent = performance.now();
    // The time in thousandths of a millisecond keeps the ids apart: 1234.5678 becomes
    // honest1234568.
    const comment_id = `honest${Math.round(sent * 1000)}`;
    await say(group, JSON.stringify({ comment_id, content_type: 0, msg_content: 'I see', type: 0 }));
    times.push(performance.now() - sent);
    // The pause begins after the message has been passed on, so a slow server also makes the
    // viewers talk less often.
    await pause(WORDS_MS);
  }
  // The second look enters the groups with the same accounts, so they are logged out at the end of
  // the first.
  await Promise.all(members.map(({ client }) => client.logout()));
  return times;
}

/** A live with fifty viewers, quiet at first, and then with a program that floods it on every road at once. */
const bench: Bench = async () => {
  // Comes before anything that connects, as the viewers run in this process and not in a browser.
  useNodeSockets();
  const live = await openLive('--members=host', '--test-screen');
  const flood = new Flood(live.platform, 'live_1');
  try {
    const host = await live.page('host', 'publicClass');
    await passDeviceTest(host);
    await press(host, HOST.start);
    const viewers = await Promise.all(
      Array.from({ length: VIEWERS }, () => watchLive(live.platform, 'live_1')),
    );
    await pause(LOOK_MS / 4);
    // A function and not a promise, so that each call begins a new measurement.
    const look = () => watchFrames(host, talk(viewers, live.platform, LOOK_MS));
    const [quietFrames, quiet] = await look();
    await flood.start(TEACHER);
    const [frames, flooded] = await look();
    const rows = (when: string, longFrames: number[], words: number[]): BenchRow[] => [
      { what: `${when}: frames over 50 ms in ${LOOK_MS / 1000} s`, figure: longFrames.length, unit: '' },
      { what: '  the longest', figure: Math.max(0, ...longFrames), unit: 'ms' },
      { what: "  a viewer's message is passed on after", figure: median(words), unit: 'ms' },
      { what: '  the slowest of them', figure: Math.max(...words), unit: 'ms', aim: 'under 1000 ms' },
    ];
    return [
      ...rows(`${VIEWERS} viewers`, quietFrames, quiet),
      ...rows('the same, and a program that floods the live', frames, flooded),
    ];
  } finally {
    // Also reached when an earlier step has thrown and the flood was never started.
    await flood.stop();
    await live.end();
  }
};
export default bench;
