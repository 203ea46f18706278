// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { SwitchStatus } from '@classroom/constants';
import { usePersonalInfoModule, useScreenShareModule } from '@classroom/store';
import { CAPTURED } from '@platform/av-engine/constants';
import { flush, openShare } from '../testing/open-share';

/**
 * `enter` fills this, and the hook after each test leaves it, so a test has to enter before it
 * does anything else with the room.
 */
let room: ReturnType<typeof openShare>;
const enter = (...member: Parameters<typeof openShare>) => (room = openShare(...member));

beforeEach(() => void vi.useFakeTimers());
// The room is left while the clock is still the fake one, under which its timers were set.
afterEach(() => {
  room.leave();
  vi.useRealTimers();
});

test('a student shares in his turn what he really chose, and stops when it is over', async () => {
  enter('s1', 1);
  const share = useScreenShareModule();
  room.hear('launch', { controllerId: 't' }, { processor: ['s1'] });
  expect(room.questions()).toBe(1);
  // Agreeing at the launch only stores the choice: `screenName` stays empty until a `switch` names
  // this student.
  await room.choose();
  expect(room.screens.screenName).toBe('');

  room.hear('switch', { controllerId: 't', puppetId: 's1', prePuppetId: '' });
  await flush();
  expect(room.screens.screenName).toBe('7');
  // `capture` resolves on the engine's start event, so the class hears nothing while the source is
  // merely requested.
  expect(room.messages.sent).toEqual([]);
  await room.captures(CAPTURED.window);
  // The kind comes from the surface that the engine reports, not from the choice:
  // `CAPTURED.window` gives "window", which can't be controlled. Without a `userId` the order
  // isn't meant for one member alone.
  expect(room.messages.sent[0]).toMatchObject({
    userId: undefined,
    data: { action: 'response', content: { puppetId: 's1', selectTabType: 'window', isAllowControl: false } },
  });
  expect(share.getIsSelfScreenSharing).toBe(true);

  // There is no flush before the check: the capture has to be gone as soon as the turn passes to
  // another student.
  room.hear('switch', { controllerId: 't', puppetId: 's2', prePuppetId: 's1' });
  expect([room.screens.screenName, share.currentScreenSharingUser.isSharing]).toEqual(['', false]);
});

test.each([true, false])(
  'a whole screen can be worked where the machine allows it: %s',
  async (isPossible) => {
    // No launch comes first here, so the turn itself puts the question that `choose` answers.
    enter('s1', 1, '', { canBeControlled: () => isPossible });
    room.hear('switch', { controllerId: 't', puppetId: 's1' });
    await room.choose();
    await room.captures();
    expect(room.messages.sent[0]?.data.content).toMatchObject({
      selectTabType: 'screen',
      isAllowControl: isPossible,
    });
  },
);

test('who declined is asked again only by a new invitation', async () => {
  enter('s1', 1);
  const turn = { controllerId: 't', puppetId: 's1', prePuppetId: '' };
  room.hear('launch', { controllerId: 't' }, { processor: ['s1'] });
  room.shell.receive('reject-share', [{}]);
  room.hear('switch', turn);
  await flush();
  const content = { newCurrentSwitchStatus: SwitchStatus.disagree };
  // The match also fixes the length: one refusal, to the leader alone. The question count stays at
  // 1 because the turn is answered from the earlier refusal.
  expect(room.messages.sent).toMatchObject([{ userId: 't', data: { content } }]);
  expect(room.questions()).toBe(1);
  room.hear('switch', { ...turn, reSelect: true });
  expect(room.questions()).toBe(2);
});

test('a status bar that was loaded anew learns that a share runs', async () => {
  const { events } = enter('s1', 1);
  const announce = () => room.shell.receive('screen-share-status-bar-initialized', [{}]);
  announce();
  // `useOwnShare` starts the bar again only while a share runs, so this first announcement has no
  // effect.
  expect(events.startScreenCapture).not.toHaveBeenCalled();
  room.hear('switch', { controllerId: 't', puppetId: 's1' });
  await room.choose();
  await room.captures();
  announce();
  // One call comes from `begin`, the other from the second announcement.
  expect(events.startScreenCapture.mock.calls).toEqual([['multi'], ['multi']]);
});

test('who gives up without a screen to share is not waited for, and can be asked again', () => {
  const { giveUp } = enter('s1', 1);
  room.hear('launch', { controllerId: 't' }, { processor: ['s1'] });
  giveUp();
  // Before his turn nobody waits for an answer, so none is sent, and none is kept that would
  // settle the coming turn without a question.
  expect([room.messages.sent, useScreenShareModule().multiShareFirstConfirm]).toEqual([[], null]);
  room.hear('switch', { controllerId: 't', puppetId: 's1' });
  giveUp();
  expect(room.messages.sent).toMatchObject([
    { userId: 't', data: { content: { newCurrentSwitchStatus: SwitchStatus.disagree } } },
  ]);
});

test('a choice made in one share captures nothing in the next', async () => {
  enter('s1', 1);
  room.hear('launch', { controllerId: 't' }, { processor: ['s1'] });
  await room.choose();
  // The end of the first share was missed.
  room.hear('launch', { controllerId: 't' }, { processor: ['s1'] });
  // Each launch has asked once. The second question is still open and the first choice no longer
  // counts, so the turn asks for the third time.
  room.hear('switch', { controllerId: 't', puppetId: 's1' });
  await flush();
  expect([room.screens.screenName, room.questions()]).toEqual(['', 3]);
});

test('pressing "confirm" twice asks for nothing again', async () => {
  enter('s1', 1);
  room.hear('switch', { controllerId: 't', puppetId: 's1' });
  await room.choose();
  // The capture has been requested but hasn't started yet. The second press must neither ask anew
  // nor lead to a second response.
  await room.choose();
  await room.captures();
  expect([room.questions(), room.messages.sent.length]).toEqual([1, 1]);
});

test('an agreement that could not be sent is asked for again', async () => {
  enter('s1', 1);
  room.hear('switch', { controllerId: 't', puppetId: 's1' });
  await room.choose();
  // Set only now, so that it is the response after the start of the capture that fails. The
  // capture is then released and the question returns.
  room.messages.outcome = 'Fail';
  await room.captures();
  expect([room.screens.screenName, room.questions()]).toEqual(['', 2]);
});

// The second column is whose turn the server reports after the break, the third the status that is
// still to be told. Once the turn has gone on to s2, a late "quit" would concern nobody.
test.each([
  ['ended his share', 's1', SwitchStatus.quit],
  ['declined', 's1', SwitchStatus.disagree],
  ['ended a share that has gone on', 's2', undefined],
])('who %s without a connection tells it afterwards', async (_what, puppet_id, told) => {
  const { services } = enter('s1', 1);
  room.hear('switch', { controllerId: 't', puppetId: 's1' });
  if (told !== SwitchStatus.disagree) {
    await room.choose();
    await room.captures();
  }
  room.messages.outcome = 'Fail';
  room.shell.receive(told === SwitchStatus.disagree ? 'reject-share' : 'quit-screen-share', [{}]);
  await flush();
  room.messages.outcome = 'Success';
  // Drops the failed attempts and earlier responses: only what is sent after the reconnection
  // counts.
  room.messages.sent.length = 0;
  services.ToolService.getMultiScreenShareDetail.mockResolvedValue({ puppet_id });
  // The second connection shows that the news is told once: [told], not [told, told].
  for (const _time of [1, 2]) {
    services.quorvoTim.emit('connection', true);
    await flush();
  }
  expect(room.statuses()).toEqual(told ? [told] : []);
});

test.each([
  ['still to answer', 'pending', 1, []],
  ['sharing', 'fulfilled', 0, [SwitchStatus.quit]],
] as const)(
  'who comes back %s in a share of several, each time',
  async (_what, switchStatus, asked, answers) => {
    enter('s1', 1);
    const stored = { isMultiShare: true, controllerId: 't', puppetId: 's1', isAllowControl: false } as const;
    // A second return must be handled like the first. For "fulfilled" the statuses grow from
    // [quit] to [quit, quit] without a question, as the capture didn't survive; for "pending" only
    // the questions grow, from 1 to 2.
    for (const times of [1, 2]) {
      useScreenShareModule().initScreenSharing({
        ...stored,
        screenType: 'screen',
        switchStatus,
        perspectiveFollow: true,
      });
      await flush();
      expect(room.questions()).toBe(asked * times);
      const statuses = room.statuses();
      expect(statuses).toEqual(Array.from({ length: times }, () => answers).flat());
    }
  },
);

test('a capture that ends before the class is told of it begins no share', async () => {
  enter('s1', 1);
  room.hear('switch', { controllerId: 't', puppetId: 's1' });
  await room.choose();
  room.screens.emit('on-screen-capture-started', CAPTURED.screen);
  // Emitted without a flush in between: the promise of `capture` has resolved, but the code
  // awaiting it hasn't run, so the share doesn't count as running yet. The class still gets both
  // statuses, in this order.
  room.screens.emit('on-screen-capture-stopped', 0);
  await flush();
  const statuses = room.statuses();
  expect(statuses).toEqual([SwitchStatus.fulfilled, SwitchStatus.quit]);
  expect(useScreenShareModule().currentScreenSharingUser.isSharing).toBe(false);
});

test('who is taken off the list shares no longer, whoever is next', async () => {
  enter('s1', 1);
  room.hear('switch', { controllerId: 't', puppetId: 's1' });
  await room.choose();
  await room.captures();
  // Removing somebody else must leave the capture alone; removing s1 ends it without waiting for
  // the next `switch`.
  room.hear('remove', { userId: 's2' });
  expect(room.screens.screenName).toBe('7');
  room.hear('remove', { userId: 's1' });
  expect(room.screens.screenName).toBe('');
});

test('who leaves the podium goes on sharing', async () => {
  enter('s1', 1);
  const self = usePersonalInfoModule();
  self.commit('SYNC_SELF_STATE', { stateType: 'on_platform', flag: 1 });
  room.hear('switch', { controllerId: 't', puppetId: 's1' });
  await room.choose();
  await room.captures();
  const { switchAnchorRole } = room.services.quorvoTrtc;
  // Only calls after this point count, so the single one expected below comes from leaving the
  // podium during the share.
  switchAnchorRole.mockClear();
  self.commit('SYNC_SELF_STATE', { stateType: 'on_platform', flag: 0 });
  // The watcher on the podium state runs after the commit, not within it.
  await flush();
  expect(switchAnchorRole).toHaveBeenCalledOnce();
});
