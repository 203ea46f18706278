// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ImCustomMsgKinds as Kinds, SwitchStatus, type ShareOrder } from '@classroom/constants';
import { useScreenShareMemberModule, useScreenShareModule } from '@classroom/store';
import { FailureCodes, HttpFailure } from '@foundation/http';
import { hearOfColleague, toMultiShare } from '../stored-share';
import { flush, openShare } from '../testing/open-share';

vi.mock('@foundation/ui', async (original) => ({
  ...(await original<object>()),
  // Confirmations are answered with yes at once, so no test waits for a dialog; the rest of the
  // module stays as it is.
  isConfirmed: async () => true,
}));

let room: ReturnType<typeof openShare>;
/**
 * Remembers the room as the current one, since afterEach leaves only the latest; a test that
 * enters again has to leave the earlier room itself.
 */
const enter = (...member: Parameters<typeof openShare>) => (room = openShare(...member));

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  // Leaves while the clock is still the fake one, so that timers set by the test are cleared on
  // the clock that made them.
  room.leave();
  vi.useRealTimers();
});

test('only the controller of the running share ends it', () => {
  enter('s1', 1);
  const share = useScreenShareModule();
  // The empty processor list names nobody, so s1 follows the share without being asked for his
  // screen.
  room.hear('launch', { controllerId: 'a1' }, { processor: [] });
  room.hear('quit', { controllerId: 't' });
  expect(share.getIsMultiShare).toBe(true);
  room.hear('quit', { controllerId: 'a1' });
  expect(share.getIsMultiShare).toBe(false);
  // The multi share has already ended here, so even the right controller's quit must not touch a
  // single share that runs now.
  share.commit('setScreenSharingType', 'single');
  room.hear('quit', { controllerId: 'a1' });
  expect(share.getIsSingleShare).toBe(true);
});

/** `puppets`: whom the server has as watched, each time it is asked; "": the share is over. */
test.each([
  ['has ended meanwhile', [''], false, undefined],
  ['goes on', ['s2', 's2', 's2'], false, 's2'],
  ['has ended, of which the server learns late', ['s2', 's2', ''], false, undefined],
  ['has gone on to the next student, of which the server learns late', ['s2', 's3'], false, 's3'],
  ['has ended and begins anew, of which the server learns late', [''], true, 's2'],
] as const)('who enters a share that %s', async (_what, puppets, isHeard, shown) => {
  const { services } = enter('s1', 1);
  const ask = services.ToolService.getMultiScreenShareDetail;
  // An empty id gives the answer of a share that is over, with is_multi_share 0.
  const answerOf = (puppet_id: string) => ({
    is_multi_share: puppet_id ? 2 : 0,
    controller_id: 't',
    puppet_id,
  });
  // Each request uses up one answer from the list; after that the last one repeats, however often
  // the client asks. With ['s2', 's3'] the first answer is s2 and all later ones are s3.
  puppets.forEach((id) => ask.mockResolvedValueOnce(answerOf(id)));
  ask.mockResolvedValue(answerOf(puppets.at(-1)!));
  const stored = { isMultiShare: true, controllerId: 't', puppetId: 's2', isAllowControl: false } as const;
  const state = { screenType: 'screen', switchStatus: 'fulfilled', perspectiveFollow: true } as const;
  const share = useScreenShareModule();
  share.initScreenSharing({ ...stored, ...state });
  await flush();
  const launch = { action: 'launch', content: { controllerId: 't' }, config: { processor: [] } };
  // The launch outweighs the record: each answer still says that the share is over, yet s2 from
  // the initial state has to stay shown.
  if (isHeard) room.messages.receive(Kinds.SCREEN_SHARE_MSG, launch, 't');
  // Long enough for at least three requests, which the case needs whose third answer is the end.
  await vi.advanceTimersByTimeAsync(21_000);
  expect(share.getIsMultiShare ? share.getCurrentSharingUserId : undefined).toBe(shown);
});

const silence = new HttpFailure({ url: '', msg: 'Failed to fetch', code: FailureCodes.NO_ANSWER });

test('the server learns of a share in order, also when a request is lost, and of nothing after its end', async () => {
  const { services } = enter('t', 0);
  const store = services.ToolService.setMultiScreenShareDetail;
  // The record of the launch is lost, so its fields stay unsaved and have to reach the server with
  // a later request.
  store.mockRejectedValueOnce(silence);
  const order = (action: ShareOrder['action'], puppetId?: string) =>
    room.isHeard({ action, content: { controllerId: 't', puppetId }, config: { processor: [] } });
  order('launch');
  await flush();
  order('switch', 's1');
  await vi.advanceTimersByTimeAsync(4000);
  // The switch lays its fields over the unsaved ones of the launch: is_multi_share goes from 1 to
  // 2, and s1 joins the controller's id.
  expect(store.mock.lastCall).toMatchObject([{ is_multi_share: 2, controller_id: 't', puppet_id: 's1' }]);
  store.mockRejectedValueOnce(silence);
  order('switch', 's2');
  // Lets the record of s2 fail before the end. The quit then empties the unsaved fields, so this
  // record is no longer wanted and isn't tried again.
  await flush();
  order('quit');
  await vi.advanceTimersByTimeAsync(10_000);
  // The comparison is exact: a puppet_id left over from the lost record would fail here.
  expect(store.mock.lastCall).toEqual([{ is_multi_share: 0, controller_id: 't' }]);
});

test("a lost record of the turn does not take back the student's answer, nor his answer the next turn", async () => {
  const answer = { puppetId: 's1', currentSwitchStatus: SwitchStatus.fulfilled };
  const turnOf = (puppetId: string) => ({ controllerId: 't', puppetId });
  const teachersStore = enter('t', 0).services.ToolService.setMultiScreenShareDetail;
  teachersStore.mockRejectedValueOnce(silence);
  room.isHeard({ action: 'switch', content: turnOf('s1') });
  await flush();
  // The teacher's client stores the student's answer itself here, because its own record of the
  // turn hasn't arrived and would otherwise overwrite the answer with pending.
  room.hear('response', answer);
  await vi.advanceTimersByTimeAsync(10_000);
  const stored = { puppet_id: 's1', current_switch_status: SwitchStatus.fulfilled };
  expect(teachersStore.mock.lastCall).toMatchObject([stored]);
  // The second half plays the student's side in a room of its own, and enter is about to replace
  // this one.
  room.leave();

  const studentsStore = enter('s1', 1).services.ToolService.setMultiScreenShareDetail;
  studentsStore.mockRejectedValueOnce(silence);
  room.hear('switch', turnOf('s1'));
  room.isHeard({ action: 'response', content: answer });
  await flush();
  // The next turn makes setPuppet drop the student's unsaved answer. The single call counted below
  // is the lost one; a second would put s1 back over s2.
  room.hear('switch', turnOf('s2'));
  await vi.advanceTimersByTimeAsync(10_000);
  expect(studentsStore).toHaveBeenCalledOnce();
});

test('a leader whom the others have left stores his share over no newer one', async () => {
  const { services } = enter('t', 0);
  const store = services.ToolService.setMultiScreenShareDetail;
  // Here every request fails, not just the first, so the record of the launch is still being tried
  // when the connection event turns false.
  store.mockRejectedValue(silence);
  services.quorvoMsg.emit('txim-init', true);
  room.isHeard({ action: 'launch', content: { controllerId: 't' } });
  await flush();
  services.quorvoMsg.emit('txim-init', false);
  // Forgets the tries made so far, so that the check below counts only those after the others have
  // left.
  store.mockClear();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(store).not.toHaveBeenCalled();
});

test.each([
  ['t', 'b'],
  ['b', 't'],
])(
  'of two who begin a share without knowing of each other the same one goes on at both: %s',
  async (ownId, colleague) => {
    const { services } = enter(ownId, 0);
    room.isHeard({ action: 'launch', content: { controllerId: ownId } });
    await flush();
    const stored = toMultiShare({ is_multi_share: 2, controller_id: colleague, puppet_id: 's1' });
    // The colleague's share reaches this client as a stored record instead of a message.
    hearOfColleague(services as never, stored);
    // The result must not depend on whose client compares: b goes on as the own share in one case
    // and as the colleague's in the other.
    expect(useScreenShareModule().getControllerId).toBe('b');
  },
);

test('only the student whose turn it is can answer', () => {
  enter('s2', 1);
  const share = useScreenShareModule();
  room.hear('switch', { controllerId: 't', puppetId: 's1' });
  // The answer of s3 is dropped whole because s1 is the current one; neither the watched student
  // nor the pending status may change.
  room.hear('response', { puppetId: 's3', newCurrentSwitchStatus: SwitchStatus.fulfilled });
  expect([share.getCurrentSharingUserId, share.getCurrentSwitchStatus]).toEqual(['s1', SwitchStatus.pending]);
  room.hear('response', { puppetId: 's1', newCurrentSwitchStatus: SwitchStatus.fulfilled });
  expect(share.getCurrentSwitchStatus).toBe(SwitchStatus.fulfilled);
});

test('the teacher turns to the next student when one is removed or does not answer, and ends with the last', async () => {
  const { selection } = enter('t', 0);
  const share = useScreenShareModule();
  const chosen = useScreenShareMemberModule();
  chosen.commit('setCheckedMemberIds', ['s1', 's2', 's3']);
  room.isHeard({ action: 'launch', content: { controllerId: 't' } });
  selection.selectUser('s2');
  await flush();
  // With the watched s2 gone, the turn goes to s3, who comes after him, and not back to s1 at the
  // head of the list.
  await selection.dismiss('s2');
  await flush();
  // Phones can't share: nobody waits for their answer.
  expect([share.getCurrentSharingUserId, share.getCurrentSwitchStatus]).toEqual([
    's3',
    SwitchStatus.rejected,
  ]);
  selection.selectUser('s1');
  await flush();
  // s1 gives no answer in this time, so the turn moves on without anybody's doing.
  await vi.advanceTimersByTimeAsync(180_000);
  expect(share.getCurrentSharingUserId).toBe('s3');
  // Students who are added later don't make the one who shares late.
  selection.selectUser('s1');
  await flush();
  room.hear('response', { puppetId: 's1', newCurrentSwitchStatus: SwitchStatus.fulfilled });
  // A repeated launch calls waitFor for the current student again. s1 has already answered, so
  // another 180 seconds must not cost him his turn.
  room.isHeard({ action: 'launch', content: { controllerId: 't' } });
  await vi.advanceTimersByTimeAsync(180_000);
  expect(share.getCurrentSharingUserId).toBe('s1');
  // s3 isn't watched at this point, so the share goes on; it ends when s1, the last one, is
  // dismissed.
  await selection.dismiss('s3');
  await selection.dismiss('s1');
  await flush();
  expect([share.getIsMultiShare, room.messages.sent.some(({ data }) => data.action === 'quit')]).toEqual([
    false,
    true,
  ]);
});

test('a student who is pressed twice is asked once', async () => {
  const { selection } = enter('t', 0);
  room.isHeard({ action: 'launch', content: { controllerId: 't' } });
  const press = (userId: string) => selection.selectUser(userId);
  // The presses come without a pause, so the second one of s1 falls while his first order is still
  // on its way.
  ['s1', 's1', 's2'].forEach(press);
  await flush();
  // Since s2 has been asked in between, this press is a new order and has to go out.
  press('s1');
  expect(room.messages.sent.map(({ data }) => data.content?.puppetId)).toEqual(['s1', 's2', 's1']);
});

test('a teacher hears only of the watched window that it is minimised', () => {
  enter('t', 0);
  room.hear('launch', { controllerId: 'a1' });
  room.hear('switch', { controllerId: 'a1', puppetId: 's1' });
  const isPaused = (puppetId: string) => {
    room.hear('paused', { puppetId, isPaused: true });
    return useScreenShareModule().getIsPaused;
  };
  // The order matters: the flag stays set once s1 has paused, so s2 has to be tried first to show
  // that his message is ignored.
  expect(['s2', 's1'].map(isPaused)).toEqual([false, true]);
});

/** Every order in which the messages of two senders can arrive. */
const merged = <Item>([one, ...ones]: Item[], [other, ...others]: Item[]): Item[][] => {
  // A used-up list leaves one way to go on: the rest of the other in its own order. Two lists of
  // two messages give six results. Items must be truthy, as the first one shows whether a list is
  // empty, and at least one list needs an item.
  if (!one) return [[other!, ...others]];
  if (!other) return [[one, ...ones]];
  return [
    ...merged(ones, [other, ...others]).map((rest) => [one, ...rest]),
    ...merged([one, ...ones], others).map((rest) => [other, ...rest]),
  ];
};

const beginning = (controllerId: string, puppetId: string): ShareOrder[] => [
  { action: 'launch', content: { controllerId }, config: { processor: [puppetId] } },
  { action: 'switch', content: { controllerId, puppetId, prePuppetId: '' } },
];

test.each(['b', 't', 's1', 's2'])(
  'of two who begin a share of several at the same moment one leads for everybody (%s)',
  async (ownId) => {
    const isLeader = ownId === 'b' || ownId === 't';
    for (const orders of merged(beginning('b', 's1'), beginning('t', 's2'))) {
      const { services } = enter(ownId, isLeader ? 0 : 1);
      for (const data of orders) {
        const isOwn = isLeader && data.content?.controllerId === ownId;
        // A leader gets his own messages back as sent orders and the rival's as received ones, so
        // both sets of handlers have to reach the same result.
        if (isOwn) room.isHeard(data);
        else room.hear(data.action, data.content, data.config);
      }
      // At 1500 ms the leader who has passed over an order writes his record once more; the
      // followers' question to the server, due at 3000 ms, hasn't been asked yet.
      await vi.advanceTimersByTimeAsync(1500);
      const share = useScreenShareModule();
      expect([share.getIsMultiShare, share.getControllerId, share.getCurrentSharingUserId]).toEqual([
        true,
        'b',
        's1',
      ]);
      // Also when the other one has stored his meanwhile.
      if (ownId === 'b') {
        expect(services.ToolService.setMultiScreenShareDetail).toHaveBeenLastCalledWith(
          expect.objectContaining({ controller_id: 'b', puppet_id: 's1', is_multi_share: 2 }),
        );
      }
      // Each order of messages needs a fresh room. The last one is left again by afterEach, so
      // leaving twice must do no harm.
      room.leave();
    }
  },
);

test.each(['s1', 'b'])(
  'a share whose end %s has not heard in time gives way to the one that the server knows',
  async (ownId) => {
    const isLeader = ownId === 'b';
    const { services } = enter(ownId, isLeader ? 0 : 1);
    for (const order of beginning('b', 's2')) {
      if (isLeader) room.isHeard(order);
      else room.hear(order.action, order.content, order.config);
    }
    services.ToolService.getMultiScreenShareDetail.mockResolvedValue({
      is_multi_share: 2,
      controller_id: 't',
      puppet_id: 's1',
    });
    // b goes before t, so the switch is passed over at first and only starts the timer that later
    // looks at the record.
    room.hear('switch', { controllerId: 't', puppetId: 's1' });
    if (isLeader) room.isHeard({ action: 'quit', content: { controllerId: 'b' } });
    // The follower asks after 3000 ms. The former leader first waits 1500 ms, finds that he no
    // longer leads, and asks 3000 ms later, at 4500 ms.
    await vi.advanceTimersByTimeAsync(5000);
    const share = useScreenShareModule();
    expect([share.getControllerId, share.getCurrentSharingUserId]).toEqual(['t', 's1']);
  },
);

test('a late end leaves the record alone of the share that a colleague has begun since', async () => {
  const store = enter('b', 0).services.ToolService.setMultiScreenShareDetail;
  // The first request holds the queue for three seconds, so the record of the end has to wait
  // behind it.
  store.mockReturnValueOnce(new Promise((done) => setTimeout(() => done({}), 3000)));
  beginning('b', 's1').forEach((order) => room.isHeard(order));
  room.isHeard({ action: 'quit', content: { controllerId: 'b' } });
  // The colleague begins before the end is written. When its turn comes, a share is running again
  // and the write is skipped.
  room.hear('launch', { controllerId: 't' });
  await vi.advanceTimersByTimeAsync(5000);
  expect(store).not.toHaveBeenCalledWith(expect.objectContaining({ is_multi_share: 0 }));
});
