// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import { LocalStore } from '@foundation/settings';
import { liveCommands, shopCommands } from '../../services/api';
import { useBeautyModule, useStatusBarModule } from '../../store';
import { openLive } from '../../testing/open-live';
import { readCustomNotice } from './custom-notice';
import { useEntryPrompts } from './use-entry-prompts';

/**
 * What finishGuide stores. Entering with these settings skips the guide and goes on to the notice.
 */
const SEEN = { liveroom_guide_index: 1, liveroom_show_updateGuide: 'connectOptimize' };
const button = (event: string) => ({ id: event, text: event, event, url: 'https://example.com' });
/**
 * The content is JSON text inside the answer, as readCustomNotice expects. goUpdate is a way out,
 * so can_close: 0 takes effect here; goBtnEvent is a link.
 */
const notice = {
  display_state: 1,
  can_close: 0,
  content: JSON.stringify({ maintext: 'New', buttonItems: ['goUpdate', 'goBtnEvent'].map(button) }),
};
const leaveRoom = vi.fn();

function enter(settings: object, answers: { notice?: unknown } = {}) {
  // isSentElsewhere takes the failed request as no address, so the prompts after it still run.
  vi.spyOn(shopCommands, 'getEmergencyUrl').mockRejectedValue(new Error('No network'));
  // An empty array passes as a record but has no display_state, so it shows no notice and the
  // devices are next.
  vi.spyOn(liveCommands, 'getCustomWindow').mockResolvedValue((answers.notice ?? []) as []);
  const live = openLive({ shell: { settings } });
  // run waits for this flag before anything else; without it no prompt would ever open.
  useBeautyModule().adviceFinished = true;
  return live.enter(() => useEntryPrompts(leaveRoom));
}

beforeEach(() => {
  // Only the last of the guide's areas exists here, so stepsInRoom finds a single step.
  document.body.innerHTML = '<button class="live-button"></button>';
  // No layout is computed in this environment: without a width the button would count as hidden
  // and the guide would be skipped.
  vi.spyOn(HTMLElement.prototype, 'offsetWidth', 'get').mockReturnValue(1);
});

test('who is new is shown around once, then hears what the operator has to say', async () => {
  const { guide, finishGuide, notice: shown } = enter({}, { notice });
  await vi.waitFor(() => expect(guide.value?.map(({ area }) => area)).toEqual(['.live-button']));
  // The notice is fetched only after the guide has ended, so the two are never open together.
  expect(shown.value).toBeUndefined();
  await finishGuide();
  expect([guide.value, shown.value?.text]).toEqual([undefined, 'New']);
  expect(LocalStore.getData('liveroom_guide_index', 'liveroom_show_updateGuide')).toEqual(SEEN);
});

test('a link leaves the notice open; the update leaves the room and is remembered', async () => {
  const { notice: shown, answerNotice } = enter(SEEN, { notice });
  await vi.waitFor(() => expect(shown.value).toBeDefined());
  const [update, link] = shown.value!.buttons;
  // The link opens its address and then stops at the check of WAYS_OUT; an unknown event stops
  // there without doing anything.
  for (const other of [link, button('unknown')]) answerNotice(other);
  expect([shown.value?.text, leaveRoom.mock.calls.length]).toEqual(['New', 0]);
  answerNotice(update);
  expect([shown.value, leaveRoom.mock.calls.length]).toEqual([undefined, 1]);
  // Entering sets updateEvent to false, so true can only come from the answer above.
  expect(LocalStore.getSingleData('updateEvent')).toBe(true);
});

// The last value is the expected showDeviceTest. The id 'other' belongs to a different live, so
// the test opens; l_1 is the entered one, whose devices count as tested.
test.each([
  ['is tested before a live', { hadStartLive: { aliveId: 'other' } }, true],
  ['waits no longer where it was paused or broke off', { hadStartLive: { aliveId: 'l_1' } }, false],
])('whoever enters %s', async (_what, settings, isTested) => {
  enter({ ...SEEN, ...settings });
  await vi.waitFor(() =>
    expect(useStatusBarModule()).toMatchObject({ showDeviceTest: isTested, defaultDeviceTestEnd: !isTested }),
  );
});

// '{}' has neither text nor buttons, and '"text"' parses to a string, which isRecord refuses.
test.each([
  ['no notice', []],
  ['one that is switched off', { ...notice, display_state: 0 }],
  ['an empty one', { ...notice, content: '{}' }],
  ['no record', { ...notice, content: '"text"' }],
])('%s shows nothing', (_what, answer) => expect(readCustomNotice(answer)).toBeUndefined());

// null is no list and counts as no buttons, and goBtnEvent isn't in WAYS_OUT. In both cases
// canClose becomes true although can_close is 0.
test.each([[null], [[button('goBtnEvent')]]])(
  'a notice that no button ends can be put away: %o',
  (buttonItems) => {
    const content = JSON.stringify({ maintext: 'New', buttonItems });
    expect(readCustomNotice({ ...notice, content })).toMatchObject({ canClose: true });
  },
);
