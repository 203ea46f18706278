// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest';
import { SILENCE, type Answers } from '@foundation/testing/page-stage';
import { openLive, OWN_ID, type FakeIm } from '../../testing/open-live';
import { rowOf } from './chat-row';
import { useChatStore } from './chat-store';
import { useChatFeed } from './use-chat-feed';

const HISTORY = '/_alive/client/get_history_msg';
type Asked = Record<string, string>;

const record = (id: string, more: object = {}) => ({
  comment_id: id,
  content_type: 0,
  user_id: 'u_viewer',
  is_show: 1,
  msg_content: id,
  ...more,
});
const ids = () => useChatStore().rows.map(({ id }) => id);

let im: FakeIm;
let view: ReturnType<typeof useChatFeed> & { leave(): void };
const news = vi.fn();

/**
 * Has to run first in a test: `im` and `view` are set here, and `afterEach` leaves this `view`.
 * The clock is faked before the live opens, so that timers set on entry are the test's to move.
 */
function open(history: (fields: Asked) => object, answers: Answers = {}) {
  vi.useFakeTimers();
  news.mockClear();
  const live = openLive({ answers: { [HISTORY]: history, ...answers } });
  im = live.im;
  view = live.enter(() => useChatFeed(news));
  return live;
}
/**
 * Lets answers arrive without moving the clock: anything put off for later is still waiting
 * afterwards.
 */
const settle = () => vi.advanceTimersByTimeAsync(0);

afterEach(() => {
  view.leave();
  vi.useRealTimers();
});

test('what comes while the history is on its way stays behind it, once', async () => {
  open(() => ({ msgs: [record('a'), record('b')], finish: true }));
  // Heard before the first `settle`, so the history hasn't answered yet. `b` is in both and must
  // be listed once.
  im.hear('get_content_msg', [
    record('b'),
    record('c'),
    record('hidden', { is_show: 0 }),
    record('forged', { content_type: 13 }),
  ]);
  await settle();
  expect(ids()).toEqual(['a', 'b', 'c']);
  expect(news).toHaveBeenCalledTimes(2);
  // Only an author's messages can be taken back in his name.
  im.hear('cancel_mine_msg', { user_id: 'u_other', comment_id: 'c' });
  // `b` was written by `u_viewer`, so this order counts; `c` has the same author, which is why the
  // order of `u_other` left it.
  im.hear('cancel_mine_msg', { user_id: 'u_viewer', comment_id: 'b' });
  expect(ids()).toEqual(['a', 'c']);
});

/** Pages of the history as the server gives them. */
const pagesOf = (kept: () => { comment_id: string }[]) => (fields: Asked) => {
  // The page ends just before the anchor, or at the end of the list without one. With 63 kept, no
  // anchor and a size of 20 it is 43 to 62, and `finish` is false. `kept` is called for each
  // request, so a list replaced during a test is seen. An anchor that isn't kept gives -1, which
  // cuts off the last message and still says `finish`.
  const anchor = fields['buz_data[comment_id]'];
  const end = anchor ? kept().findIndex(({ comment_id }) => comment_id === anchor) : kept().length;
  const start = Math.max(0, end - Number(fields['buz_data[size]']));
  return { msgs: kept().slice(start, end), finish: start === 0 };
};

test('an entry asks for the newest page, and once more for what was said while the groups were joined', async () => {
  const kept = [record('a')];
  const { asked } = open(pagesOf(() => kept));
  await settle();
  // No event tells of this one: only another request can bring it.
  kept.push(record('between'));
  im.hear('txIm-enter-room');
  await vi.advanceTimersByTimeAsync(60_000);
  expect(ids()).toEqual(['a', 'between']);
  expect(asked(HISTORY)).toHaveLength(2);
});

test('an announced live shows that it is reserved, whichever look into the history has brought it', async () => {
  const card = record('card', { content_type: 30, more_info: { preview_id: 'l_2' } });
  // The newest 20 of these 31 begin at `m10`, so a page of that size doesn't hold the card.
  const later = Array.from({ length: 30 }, (_, index) => record(`m${index}`));
  const list = [{ comment_id: 'card', is_subscribe: 1 }];
  open(
    pagesOf(() => [card, ...later]),
    { '/_alive/client/preview/get_msg_data': () => ({ list }) },
  );
  im.hear('txIm-enter-room');
  await vi.advanceTimersByTimeAsync(60_000);
  expect(useChatStore().find('card')?.isReserved).toBe(true);
});

test('older messages come from behind many pictures, which are no anchors', async () => {
  const pictures = Array.from({ length: 60 }, (_, index) => record(`p${index}`, { content_type: 2 }));
  const { asked } = open(pagesOf(() => [record('a'), record('b'), ...pictures, record('c')]));
  await settle();
  // The entry brings `p41` to `p59` and `c`. Only `c` can be an anchor, and `askOlder` adds the
  // rows before it to the size: 20 + 19 = 39 brings 39 pictures, of which 20 are new, so 40 rows.
  // Then 20 + 39 = 59 makes 60, and 20 + 59 = 79 reaches the start with 63.
  for (const length of [40, 60, 63]) {
    await view.older.load();
    expect(ids()).toHaveLength(length);
  }
  expect(ids().slice(0, 3)).toEqual(['a', 'b', 'p0']);
  expect(asked(HISTORY)).toHaveLength(4);
});

test('after a break the missed messages come where they belong, and what was taken back goes', async () => {
  let kept = [record('first'), record('a'), record('b'), record('c')];
  const { asked } = open(pagesOf(() => kept));
  await settle();
  im.hear('tim_sdk_not_ready');
  kept = [record('a'), record('b'), record('missed')];
  im.hear('get_content_msg', [record('own', { user_id: OWN_ID })]);
  im.hear('txIm-enter-room');
  im.hear('get_content_msg', [record('new')]);
  await settle();
  // `missed` is put right after `b`, the stored row before it, and so ahead of `c`. `first` and
  // `c` are still here, though the server has them no more.
  expect(ids()).toEqual(['first', 'a', 'b', 'missed', 'c', 'own', 'new']);
  // Kept a moment after the first look.
  kept.push(record('late'));
  await vi.advanceTimersByTimeAsync(3000);
  // Now both are gone. `first` stood before the first stored row, where `renew` removes only when
  // `isAll` is set. `own` and `new` stay, though no page has held them.
  expect(ids()).toEqual(['a', 'b', 'missed', 'late', 'own', 'new']);
  expect(asked(HISTORY)).toHaveLength(3);
});

test('what came over the gateway alone while it was cut off is looked up', async () => {
  const kept = [record('a')];
  open(pagesOf(() => kept));
  im.hear('txIm-enter-room');
  await vi.advanceTimersByTimeAsync(5000);
  // Added once the looks after the entry have had five seconds to pass, so that `gateway_back`
  // alone can bring it.
  kept.push(record('missed'));
  im.hear('gateway_back');
  await settle();
  expect(ids()).toEqual(['a', 'missed']);
});

test('what was taken back during a break soon after the entry goes, too', async () => {
  let kept = [record('a'), record('b')];
  open(() => ({ msgs: kept, finish: true }));
  im.hear('txIm-enter-room');
  await settle();
  // No time has passed since the entry: whatever it put off is still waiting when the break
  // begins.
  im.hear('tim_sdk_not_ready');
  kept = [record('b')];
  im.hear('txIm-enter-room');
  await vi.advanceTimersByTimeAsync(3000);
  expect(ids()).toEqual(['b']);
});

test('a message that becomes a question while the history is on its way stays one', async () => {
  open(pagesOf(() => [record('a')]));
  await settle();
  im.hear('txIm-enter-room');
  // The stored record has no type and counts as 0. `renew` takes the larger of both, so the 1
  // survives the answer.
  im.hear('update_msg_type', { comment_id: 'a', type: 1 });
  await vi.advanceTimersByTimeAsync(3000);
  expect(useChatStore().rows.map(({ type }) => type)).toEqual([1]);
});

test('a message whose answer was lost bears no mark once the server shows that it has it', async () => {
  const kept = [record('a')];
  open(pagesOf(() => kept));
  await settle();
  const unsent = ['arrived', 'lost'].map((id) => rowOf(record(id, { user_id: OWN_ID }), true)!);
  useChatStore().add(unsent.map((row) => ({ ...row, state: 'sending' })));
  kept.push(record('arrived', { user_id: OWN_ID }));
  im.hear('tim_sdk_not_ready');
  im.hear('txIm-enter-room');
  await settle();
  // `arrived` is in the stored page, and `settle` in the row's module clears its state. `lost` is
  // not, but a row with a state is never removed by `renew`.
  expect(useChatStore().rows.map(({ id, state }) => [id, state])).toEqual([
    ['a', undefined],
    ['arrived', undefined],
    ['lost', 'sending'],
  ]);
  // It has been sent again, and the next history is older.
  useChatStore().find('lost')!.state = undefined;
  // Without a state, `lost` is only kept by not being among the ids that `renew` may remove.
  await vi.advanceTimersByTimeAsync(3000);
  expect(ids()).toEqual(['a', 'arrived', 'lost']);
});

test('after a break too long to go through, the chat begins anew at its end', async () => {
  let kept = [record('m0')];
  open(pagesOf(() => kept));
  await settle();
  kept = Array.from({ length: 1200 }, (_, index) => record(`m${index}`));
  im.hear('tim_sdk_not_ready');
  im.hear('txIm-enter-room');
  im.hear('get_content_msg', [record('new')]);
  await vi.advanceTimersByTimeAsync(3000);
  // The newest 1000 of 1200 are `m200` to `m1199`, and `new` makes 1001. The old `m0` must go, or
  // the list would have a hole after it.
  expect([ids()[0], ids().length, ids().at(-1)]).toEqual(['m200', 1001, 'new']);
});

test('a failed history is told and comes by itself', async () => {
  let isDown = true;
  open(() => {
    if (isDown) throw SILENCE;
    return { msgs: [record('a')], finish: true };
  });
  await settle();
  expect(view.newest.failure.value).not.toBe('');
  isDown = false;
  // Nothing calls for a load here: the event alone has to bring the history and clear the failure.
  im.hear('txIm-enter-room');
  await settle();
  expect(ids()).toEqual(['a']);
  expect(view.newest.failure.value).toBe('');
});
