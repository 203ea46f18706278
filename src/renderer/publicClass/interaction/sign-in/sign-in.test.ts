// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { toast } from '@foundation/ui/toast/toast';
import { useInteractionModule } from '../../store';
import { openLive } from '../../testing/open-live';
import { useSignIn } from './use-sign-in';

/**
 * What attendance.endedMsg has to read, so these tests depend on Chinese being the active
 * language.
 */
const ENDED = '时间到，本次签到已结束';

let live: ReturnType<typeof openLive>;
/**
 * The sign-in the faked server holds; undefined means none runs. Tests change it directly to play
 * a server that moves on by itself.
 */
let running: { sign_id: string; type: number; cutdown: number } | undefined;
let countMs: number;
let said: string[];

beforeEach(() => {
  vi.useFakeTimers();
  running = undefined;
  countMs = 0;
  said = [];
  // Records only the text, whether given as a string or as an options object. The returned close
  // is needed because tellEnd calls it later.
  vi.spyOn(toast, 'warning').mockImplementation((given) => {
    said.push(typeof given === 'string' ? given : String(given.message));
    return { close() {} } as never;
  });
  live = openLive({
    answers: {
      // A live that has had no sign-in has no last one.
      '/_signin/last': () => (running ? { state: 1, is_signed_in: 0, sign: running } : null),
      '/_signin/publish': () => {
        running = { sign_id: 's', type: 30, cutdown: 30 };
        return 's';
      },
      '/_signin/finish': () => void (running = undefined),
      '/_signin/users_count': async () => {
        await new Promise((resolve) => setTimeout(resolve, countMs));
        return { users_count: 7 };
      },
    },
  });
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
});

/**
 * The 10 ms let the first follow get its answer, so tests start from a settled store.
 */
async function open() {
  const view = live.enter(useSignIn);
  await vi.advanceTimersByTimeAsync(10);
  return view;
}

test('a running sign-in goes on after a reload, and its end is told when the server has ended it', async () => {
  running = { sign_id: 's', type: 30, cutdown: 5 };
  const view = await open();
  const signIn = useInteractionModule();
  expect(signIn).toMatchObject({ signId: 's', signCutDown: 5, signCutDownOrigin: 30 });
  await vi.advanceTimersByTimeAsync(2000);
  expect(signIn).toMatchObject({ signCutDown: 3, signedCount: 7 });
  // The server still grants 2 s when the local 5 s are over, so the clock starts again instead of
  // telling the end. At about 7 s it asks once more and finds nothing running.
  running.cutdown = 2;
  await vi.advanceTimersByTimeAsync(3500);
  expect(said).toEqual([]);
  expect(signIn.signCutDown).toBeGreaterThan(0);
  running = undefined;
  await vi.advanceTimersByTimeAsync(3000);
  expect(said).toEqual([ENDED]);
  expect(signIn.signCutDown).toBe(0);
  view.leave();
});

test('a slow server is asked for one count at a time', async () => {
  running = { sign_id: 's', type: 30, cutdown: 20 };
  countMs = 5000;
  const view = await open();
  // The next poll is timed only after the previous count has settled: an answer that takes 5000 ms
  // leaves one request after 5800 ms, and the second follows within the next 1100 ms.
  await vi.advanceTimersByTimeAsync(5800);
  expect(live.asked('/_signin/users_count')).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(1100);
  expect(live.asked('/_signin/users_count')).toHaveLength(2);
  view.leave();
});

test('a sign-in of which the viewers hear nothing is none', async () => {
  const view = await open();
  live.im.isCutOff = true;
  await view.start(30);
  // The launch itself succeeded, so start has to close it again when the message to the viewers
  // fails.
  expect(running).toBeUndefined();
  expect(useInteractionModule().signCutDown).toBe(0);
  expect(said).toHaveLength(1);
  live.im.isCutOff = false;
  await view.start(30);
  expect(useInteractionModule().signCutDown).toBe(30);
  view.leave();
});
