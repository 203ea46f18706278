// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { useClassGlobalModule, useScreenShareModule, useUsersModule } from '@classroom/store';
import { member } from '../testing/open-class';
import { flush, openShare } from './testing/open-share';
import { loudest, stripKey, stripSize } from './own-screen/use-operate-bar';
import { pictureBox, positionIn } from './use-remote-help';

/**
 * Held outside the tests so that `afterEach` can leave whichever room was entered last. A test
 * that leaves by itself therefore leaves twice.
 */
let room: ReturnType<typeof openShare>;
const enter = (...member: Parameters<typeof openShare>) => (room = openShare(...member));

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  room.leave();
  vi.useRealTimers();
});

/** Shares a screen as a teacher does it. */
async function shareSingle(...member: Parameters<typeof openShare>) {
  // The three steps follow the real order: the dialog opens, the user confirms a source, and the
  // engine reports that it captures. Without the last one the store doesn't count the capture as
  // open.
  const shown = enter(...member);
  shown.showScreenCaptureDialog('single', 'LeftBar');
  await room.choose();
  await room.captures();
  return shown;
}

test('a class that ends at once ends the own capture with it', async () => {
  await shareSingle('t', 0);
  room.leave();
  expect([room.screens.screenName, useScreenShareModule().getIsOpenScreenCapture]).toEqual(['', false]);
});

test('a class that ends while a screen is being chosen leaves neither the choice nor its mask', () => {
  const { showScreenCaptureDialog } = enter('t', 0);
  showScreenCaptureDialog('single', 'LeftBar');
  // The mask is up without any wait, because the fake shell reports the picker window as existing
  // and it is greeted at once.
  expect(useClassGlobalModule().globalMaskShow).toBe(true);
  room.leave();
  expect(useClassGlobalModule().globalMaskShow).toBe(false);
  // The last message to the shell has to be the hiding of the picker, which its scope sends on
  // disposal.
  expect(room.shell.sent.at(-1)?.channel).toBe('window-select-hide');
});

test('a choice that was closed does not come back when its window is loaded anew', () => {
  const { showScreenCaptureDialog } = enter('t', 0);
  showScreenCaptureDialog('single', 'LeftBar');
  room.shell.receive('window-select-hide');
  // The reloaded window asks why it was opened. The hide event before it has cleared `isWanted`,
  // so the answer is to hide again and the mask stays down.
  room.shell.receive('window-select-show');
  expect(useClassGlobalModule().globalMaskShow).toBe(false);
});

test.each([
  ['own', 'a1', [[{ controller_id: 'a1', is_multi_share: 0 }]]],
  ["another's", 't', []],
])('who enters clears the record of a share that was cut off: %s', async (_whose, sharer, cleared) => {
  // The third argument is the holder of the record on entering. With `a1` it is the user's own
  // leftover and is cleared; with `t` it belongs to another and must not be touched.
  const { services } = enter('a1', 2, sharer);
  await flush();
  expect(services.ToolService.setSingleScreenShare.mock.calls).toEqual(cleared);
});

test.each(['single', 'multi'] as const)(
  'the end of a share (%s) is stored once the server answers',
  async (mode) => {
    const { services } = mode === 'single' ? await shareSingle('t', 0) : enter('t', 0);
    // Single and multi shares are stored through different calls, but the end is the same record
    // in both cases.
    const store =
      services.ToolService[mode === 'single' ? 'setSingleScreenShare' : 'setMultiScreenShareDetail'];
    const content = { controllerId: 't' };
    if (mode === 'multi') room.isHeard({ action: 'launch', content });
    // Clears the calls made by the start of the share, so that the list below holds the end alone.
    store.mockClear();
    // The first attempt fails, and later ones fall back to the resolved default.
    store.mockRejectedValueOnce(new Error('No answer'));
    if (mode === 'multi') room.isHeard({ action: 'quit', content });
    else room.shell.receive('quit-screen-share');
    // A minute of fake time leaves room for the repeat. Two equal calls are expected: the failed
    // one and the one that succeeds, with no third after it.
    await vi.advanceTimersByTimeAsync(60_000);
    const end = [{ controller_id: 't', is_multi_share: 0 }];
    expect(store.mock.calls).toEqual([end, end]);
  },
);

test.each([
  ['nobody', '', true],
  ['somebody who is gone', 's9', true],
  ['a teacher in the class', 't', false],
])('a single share while %s holds the record', async (_who, controller_id, isStarted) => {
  const { services, showScreenCaptureDialog, events } = enter('a1', 2);
  // Replaced after entering, so the new holder is met when the share starts and not on arrival.
  services.ToolService.getSingleScreenShareDetail.mockResolvedValue({ controller_id });
  showScreenCaptureDialog('single', 'LeftBar');
  await room.choose();
  // Choosing alone doesn't open the share; that waits for the engine's report in the next step.
  expect(useScreenShareModule().getIsOpenScreenCapture).toBe(false);
  await room.captures();
  // `s9` isn't among the members of the room, so his record doesn't block a new share, while `t`
  // is present and does.
  expect(useScreenShareModule().getIsSingleShare).toBe(isStarted);
  expect(events.startScreenCapture).toHaveBeenCalledTimes(Number(isStarted));
});

test.each([
  ['goes on when the record names it', 'a1', 'a1'],
  ['ends when the record names the other', 't', 't'],
])('of two shares at once the own one %s', async (_what, holder, sharer) => {
  const { services } = await shareSingle('a1', 2);
  const share = useScreenShareModule();
  services.ToolService.getSingleScreenShareDetail.mockResolvedValue({ controller_id: holder });
  // Forgets the write made when the own share began, so that the last check sees the clash alone.
  services.ToolService.setSingleScreenShare.mockClear();
  // The picture of `t` arrives while `a1` is capturing, and the stored record has to settle which
  // of the two stays.
  room.screens.emit('start-subStream-view', 't');
  await vi.advanceTimersByTimeAsync(1000);
  expect([share.getIsSingleShare, share.getCurrentSharingUserId]).toEqual([true, sharer]);
  // `7` is the source that `choose` picks by default; an empty name means that the own capture was
  // stopped.
  expect(room.screens.screenName).toBe(sharer === 'a1' ? '7' : '');
  // The loser must not clear the record, since it names the winner by then.
  expect(services.ToolService.setSingleScreenShare).not.toHaveBeenCalled();
});

test('of a single share and one of several that begin at once the latter goes on, for everybody', async () => {
  const { services } = await shareSingle('a1', 2);
  const share = useScreenShareModule();
  // The order of `t` reaches `a1` during his own single share. The capture stops and `s1` becomes
  // the one who is watched, all before any timer runs.
  room.hear('switch', { controllerId: 't', puppetId: 's1' });
  expect([room.screens.screenName, share.getIsMultiShare, share.getCurrentSharingUserId]).toEqual([
    '',
    true,
    's1',
  ]);
  // `a1` takes back his own record, with his own id, and leaves the share of several alone.
  const record = { controller_id: 'a1', is_multi_share: 0 };
  expect(services.ToolService.setSingleScreenShare).toHaveBeenLastCalledWith(record);

  // A single share that begins now is kept in the background: `s1` stays on view until the share
  // of several quits, and then `t` is shown.
  room.screens.emit('start-subStream-view', 't');
  await flush();
  expect([share.getIsMultiShare, share.getCurrentSharingUserId]).toEqual([true, 's1']);
  room.hear('quit', { controllerId: 't' });
  await flush();
  expect([share.getIsSingleShare, share.getCurrentSharingUserId]).toEqual([true, 't']);
});

test('who ends his share sees the one that still runs', async () => {
  await shareSingle('a1', 2, 'a1');
  // The record names `a1`, so his share stays in front although the picture of `t` has arrived. It
  // has to be remembered for the moment when `a1` quits.
  room.screens.emit('start-subStream-view', 't');
  await flush();
  room.shell.receive('quit-screen-share');
  await flush();
  expect(useScreenShareModule().getCurrentSharingUserId).toBe('t');
});

test('a screen that arrives before the record of its sender is shown once he is known', async () => {
  enter('s1', 1);
  const share = useScreenShareModule();
  // `a9` isn't in the member list yet, so there is no telling whether he may share.
  room.screens.emit('start-subStream-view', 'a9');
  await flush();
  expect(share.getIsOpenScreenCapture).toBe(false);
  useUsersModule().commit('initUsers', { a9: member('a9', { is_assistant: 1 }) });
  await flush();
  expect([share.getIsSingleShare, share.getCurrentSharingUserId]).toEqual([true, 'a9']);
});

test('a choice that is called off shares nothing', async () => {
  const { showScreenCaptureDialog } = enter('t', 0);
  showScreenCaptureDialog('single', 'LeftBar');
  await room.choose();
  // The cancellation comes between the choice and the start of the capture, so `captures` is left
  // out here.
  room.screens.emit('on-screen-capture-cancelled');
  await flush();
  expect([room.screens.screenName, useScreenShareModule().getIsOpenScreenCapture]).toEqual(['', false]);
});

test('a helper drags on the shared screen: the last place is told before the button is released', async () => {
  const { view } = enter('t', 0);
  // The test DOM does no layout, so the picture gets a box by hand: 12 wide and 10 high, starting
  // at 0.
  view.value.getBoundingClientRect = () => new DOMRect(0, 0, 12, 10);
  room.hear('launch', { controllerId: 'a1' }, {});
  room.hear('switch', { controllerId: 'a1', puppetId: 's1' });
  room.hear('response', {
    puppetId: 's1',
    selectTabType: 'screen',
    isAllowControl: true,
    newCurrentSwitchStatus: 1,
  });
  await flush();
  const at = (type: string, clientX: number) =>
    new PointerEvent(type, { clientX, clientY: 5, button: 0, bubbles: true });
  const press = (x: number) => view.value.dispatchEvent(at('pointerdown', x));
  // At 15 the press is outside the box and starts nothing, so the move after it isn't sent either.
  // The press at 10 begins the drag.
  press(15);
  window.dispatchEvent(at('pointermove', 10));
  press(10);
  // Three moves in a row end as a single command between press and release. The drag may run past
  // the edge at 12, and the move to 14 comes after the release and is dropped.
  for (const x of [11, 12, 13]) window.dispatchEvent(at('pointermove', x));
  window.dispatchEvent(at('pointerup', 13));
  window.dispatchEvent(at('pointermove', 14));
  expect(room.services.quorvoTrtc.sendCustomCmdMsg.mock.calls.map(([id]) => id)).toEqual([1, 3, 2]);
});

test('commands are obeyed from teachers alone, for a whole screen alone', async () => {
  const { services } = enter('s1', 1);
  const share = useScreenShareModule();
  room.hear('switch', { controllerId: 't', puppetId: 's1' });
  share.commit('updateCurrentIsSharing', true);
  const command = (userId: string, puppetId = 's1') =>
    room.services.quorvoTrtc.emit('on-recv-custom-cmd-msg', {
      cmdId: 4,
      userId,
      msg: JSON.stringify({ puppetId, remoteData: 1 }),
    });
  // Of all the commands here just this one is carried out. The next fails for its sender, a
  // student, then one is addressed to `s2`, one isn't valid JSON, and the last comes while a
  // window is shared.
  command('t');
  command('s2');
  command('t', 's2');
  room.services.quorvoTrtc.emit('on-recv-custom-cmd-msg', { cmdId: 4, userId: 't', msg: '{' });
  share.commit('updateCurrentSharingUserSelectTabType', 'window');
  command('t');
  expect(services.remoteControl.sendToRobot.mock.calls).toEqual([[4, 1]]);
});

test('a place on the watched picture is measured without the black edges, which only a drag may reach', () => {
  // The video is twice as wide as high, so at a height of 400 it fills 800 of the 1000 pixels.
  // That leaves 100 black on either side, and the picture starts at 200.
  const box = pictureBox({ left: 100, top: 50, width: 1000, height: 400 }, { width: 1280, height: 640 });
  // 300 less 200 gives 100 across, and 60 less 50 gives 10 down.
  expect(positionIn(box, 300, 60)).toEqual({ clientX: 100, clientY: 10, video: { width: 800, height: 400 } });
  // 1050 is 850 into a picture 800 wide, and 20 lies 30 above it. A plain press there has no
  // place; a drag is held at the nearest corner, 800 and 0.
  expect(positionIn(box, 1050, 20)).toBeUndefined();
  expect(positionIn(box, 1050, 20, true)).toMatchObject({ clientX: 800, clientY: 0 });
});

test('the strip of videos and the names of those who talk', () => {
  // Up to nine faces stand in one row; ten are split into two rows of five.
  expect([1, 9, 10, 18].map(stripKey)).toEqual(['1x1', '1x9', '2x5', '2x9']);
  // The entry without a user id is the own one, with a volume of 10. The result runs from loud to
  // quiet, so 50 and 20 are named and the own 10 isn't.
  const volumes = [10, 0, 50, 20].map((volume, index) => ({ userId: index ? `u${index}` : '', volume }));
  expect(loudest(volumes, 'me')).toEqual(['u2', 'u3']);
  // Alone in the list, the own user is named even at volume 0.
  expect(loudest([{ userId: '', volume: 0 }], 'me')).toEqual(['me']);
});

test.each([
  ['768 pixels high', 768, '1x4', { width: 1024, height: 184 }],
  ['614 pixels high', 614, '1x4', { width: 768, height: 138 }],
  ['far too low', 400, '1x1', { width: 134, height: 90 }],
])('faces on a screen %s leave room for the discussion', (_what, screenHeight, key, size) => {
  // The heights passed on are 660, 506 and 292. The first two results keep one proportion, as 768
  // by 138 is three quarters of 1024 by 184.
  expect(stripSize(key, screenHeight - 108)).toEqual(size);
});
