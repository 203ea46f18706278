// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { openLive } from '../../testing/open-live';
import { usePosition } from './use-position';

/**
 * The two cities tell the sources apart: 杭州 comes from the storage, 上海 from the server's answer.
 */
const HANGZHOU = { city: '杭州', city_en: 'Hangzhou' };
// `expire` counts from `time`: a position stored now is good for a minute, one stored at 0 ran out
// in 1970.
test.each<[what: string, stored: object, said: string]>([
  ['as long as it holds', { data: HANGZHOU, time: Date.now(), expire: 60_000 }, '我在 杭州'],
  ['anew once it is out of date', { data: HANGZHOU, time: 0, expire: 60_000 }, '我在 上海'],
  ['anew when it names no city', { data: 'x', time: Date.now(), expire: 60_000 }, '我在 上海'],
])('a press tells the viewers the position, %s', async (_what, stored, content) => {
  localStorage.setItem('user_location', 'true');
  localStorage.setItem('session_user_location', JSON.stringify(stored));
  const { im, enter } = openLive({
    answers: { '/_alive/_client_live/get_position': () => ({ city: '上海', city_en: 'Shanghai' }) },
  });
  const { handlePosition } = enter(usePosition);
  await handlePosition();
  // Matching a list checks its length, too, so the position is said exactly once.
  await vi.waitFor(() => expect(im.said).toMatchObject([{ content }]));
});
