// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { refusal } from '@foundation/testing/page-stage';
import { liveCommands } from '../../services/api';
import { LIVE, openLive } from '../../testing/open-live';
import { useChatSwitches } from './use-chat-switches';

const FORBIDDEN = '/_alive/client/forbidden';

function openSwitches(isRefused = false) {
  const stored = { forbid_talk: 0 };
  const answers = {
    [FORBIDDEN]: (fields: Record<string, string>) => {
      if (isRefused) throw refusal(5, 'Not yours');
      stored.forbid_talk = Number(fields['buz_data[action]']);
    },
    [`${LIVE}v2/room_info`]: () => stored,
  };
  return { stored, ...openLive({ room: { forbid_talk: 0 }, answers }) };
}

test.each([
  ['reaches the server, then everybody', false, ['all: forbidTalk']],
  ['that the server refuses changes nothing', true, []],
])('a switch %s', async (_what, isRefused, expected) => {
  const { im, enter } = openSwitches(isRefused);
  const view = enter(useChatSwitches);
  await view.toggle('forbid_talk');
  await vi.waitFor(() => expect(im.told).toEqual(expected));
  // The message to the viewers follows a successful change alone, so there are as many said as
  // told.
  expect(im.said).toHaveLength(expected.length);
  // Muting everybody bars `can_record` as well, so both values follow the one switch: true and
  // true once stored, false and false after a refusal.
  expect([view.isOn('forbid_talk'), view.isBarred('can_record')]).toEqual([!isRefused, !isRefused]);
  view.leave();
});

test.each([
  ['everybody is told as soon as messages go out again', 1, ['all: forbidTalk']],
  ['nobody is, when a colleague has undone it by then', 0, []],
])('a switch while messages are down holds, and %s', async (_what, later, expected) => {
  vi.useFakeTimers();
  const { im, stored, enter } = openSwitches();
  im.isCutOff = true;
  const view = enter(useChatSwitches);
  await view.toggle('forbid_talk');
  await vi.advanceTimersByTimeAsync(1000);
  expect([stored.forbid_talk, view.isOn('forbid_talk')]).toEqual([1, true]);
  // Plays what happens at the server during the outage: 1 leaves the mute in force, 0 takes it
  // back before anybody was told.
  stored.forbid_talk = later;
  im.isCutOff = false;
  await vi.advanceTimersByTimeAsync(10_000);
  expect(im.told).toEqual(expected);
  expect(view.isOn('forbid_talk')).toBe(later === 1);
  view.leave();
  vi.useRealTimers();
});

test('a late answer about the first press undoes neither the second one nor what everybody was told', async () => {
  const { im, stored, enter } = openSwitches();
  const view = enter(useChatSwitches);
  const answers: (() => void)[] = [];
  // Each load hangs until its resolver is called. `info` is copied when the request is made, so a
  // late answer is as old as its question.
  vi.spyOn(liveCommands, 'getRoundTableData').mockImplementation(() => {
    const info = { ...stored } as never;
    return new Promise((resolve) => answers.push(() => resolve(info)));
  });
  await view.toggle('forbid_talk');
  await view.toggle('forbid_talk');
  // `pop` answers the newest request first, which makes the earlier ones late. The pause lets a
  // load that asks again add its resolver, and the loop then takes that one, too.
  for (let answer = answers.pop(); answer; answer = answers.pop()) {
    answer();
    await new Promise((resolve) => setTimeout(resolve));
  }
  expect([view.isOn('forbid_talk'), im.told]).toEqual([false, ['all: cancelAllForbid']]);
  view.leave();
  vi.restoreAllMocks();
});

test('what one teacher tells late, after another has undone it, doesn’t last', async () => {
  const { im, enter } = openLive({
    answers: { [`${LIVE}v2/room_info`]: () => ({ forbid_talk: 0 }) },
  });
  const view = enter(useChatSwitches);
  // The telling says 1 while the server has 0: the switch goes on, until the load that follows
  // puts it off again.
  im.hear('change_forbid_talk', 1);
  await vi.waitFor(() => expect(view.isOn('forbid_talk')).toBe(false));
  view.leave();
});
