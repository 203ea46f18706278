// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { refusal } from '@foundation/testing/page-stage';
import { openLive } from '../../testing/open-live';
import { useChatSwitches } from './use-chat-switches';

const FORBIDDEN = '/_alive/client/forbidden';

test.each([
  ['reaches the server, then everybody', false, false, ['1'], ['all: forbidTalk'], true],
  ['is taken back when nobody can be told', false, true, ['1', '0'], [], false],
  ['that the server refuses changes nothing', true, false, ['1'], [], false],
])('a switch %s', async (_what, isRefused, isCut, stored, expected, isOn) => {
  const answer = () => {
    if (isRefused) throw refusal(5, 'Not yours');
  };
  const { im, asked, enter } = openLive({ room: { forbid_talk: 0 }, answers: { [FORBIDDEN]: answer } });
  im.isCutOff = isCut;
  const view = enter(useChatSwitches);
  await view.toggle('forbid_talk');
  expect(asked(FORBIDDEN).map((fields) => fields['buz_data[action]'])).toEqual(stored);
  expect(im.told).toEqual(expected);
  expect(im.said).toHaveLength(expected.length);
  // Everybody hears of it, the sender too.
  if (im.told.length) im.hear('change_forbid_talk', 1);
  expect([view.isOn('forbid_talk'), view.isBarred('can_record')]).toEqual([isOn, isOn]);
  view.leave();
});

test('what one teacher tells late, after another has undone it, doesn’t last', async () => {
  const { im, enter } = openLive({
    answers: { '/_alive/client/get_alive_info': () => ({ forbid_talk: 0 }) },
  });
  const view = enter(useChatSwitches);
  im.hear('change_forbid_talk', 1);
  await vi.waitFor(() => expect(view.isOn('forbid_talk')).toBe(false));
  view.leave();
});
