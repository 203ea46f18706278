// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { refusal, SILENCE } from '@foundation/testing/page-stage';
import { toast } from '@foundation/ui/toast/toast';
import type { ChatMessage } from '../../services/chat/records';
import { DISPLAYED_GOODS_POLL_MS } from '../../constants/times';
import { openLive } from '../../testing/open-live';
import { OFFERS } from './offers';
import { useDisplayedGoods } from './use-displayed-goods';
import { useOfferList } from './use-offer-list';
import { useOfferSending } from './use-offer-sending';

const MARKETING = '/_live_client_sever/qv.ecommerce.alive_goods_system.marketing.list.get/1.0.0';
const DISPLAY = '/_alive/client/qv.user.display_package.edit';
const [goods, coupons, cards] = OFFERS.offers as [
  NonNullable<typeof OFFERS.offers>[0],
  NonNullable<typeof OFFERS.offers>[0],
  NonNullable<typeof OFFERS.offers>[0],
];
const REFUSAL = refusal(5, 'Not yours');
/**
 * Builds `count` rows with ids from `from` on. `displayed` is read at each call, so a list loaded
 * after a change carries the new mark.
 */
const rows = (from: number, count: number, more = {}) =>
  Array.from({ length: count }, (_, index) => {
    const id = from + index;
    return { id, resource_id: `g${id}`, is_display: `g${id}` === displayed ? 1 : 0, ...more };
  });

let live: ReturnType<typeof openLive>;
let isDown: boolean;
/** `resource_id` of what the viewers see. */
let displayed: string;
let displayFailure: unknown;
/**
 * Shared by all tests here: its recorded calls last until a test resets it.
 */
const sendNormalIm = vi.fn<(message: ChatMessage) => Promise<void>>();
beforeEach(() => {
  isDown = false;
  displayed = 'g1';
  displayFailure = undefined;
  live = openLive({
    answers: {
      [MARKETING]: (fields) => {
        if (isDown) throw refusal(500, 'Busy');
        const page = Number(fields['bizData[page]']);
        // Page 1 is full, page 3 holds only id 13 and page 2 is empty. With `pageNum` 3 and six
        // rows to a page the total comes to 18.
        return page === 1 ? rows(1, 6, { pageNum: 3 }) : page === 3 ? rows(13, 1, { pageNum: 3 }) : [];
      },
      [DISPLAY](fields) {
        // A refusal is thrown before the change, so the goods stay as they were. Any other failure
        // is thrown after it, like an answer lost once the server has done its work.
        if (displayFailure === REFUSAL) throw REFUSAL;
        displayed = fields['bizData[is_display]'] === '1' ? fields['bizData[resource_id]']! : '';
        if (displayFailure) throw displayFailure;
      },
      '/_alive/client/get_goods_lists': () => rows(1, 8),
    },
    services: { quorvoTim: { sendNormalIm } },
  });
});
afterEach(() => toast.closeAll());

test('goods come page by page; a failed page says so, and one that has gone leads to the first', async () => {
  const { page, items, total, failure, load } = live.enter(() => useOfferList(goods));
  await vi.waitFor(() => expect([items.value.length, total.value]).toEqual([6, 18]));
  isDown = true;
  page.value = 3;
  await vi.waitFor(() => expect(failure.value).toBe('Busy'));
  isDown = false;
  // The page number has not changed, so no watcher fires and the retry has to be called by hand.
  await load();
  expect(items.value).toMatchObject([{ id: 13 }]);
  page.value = 2;
  // Page 2 answers with no rows, which sends the list back to page 1 and its six goods.
  await vi.waitFor(() => expect([page.value, items.value.length]).toEqual([1, 6]));
});

/**
 * Joins the list and the display mark in one scope, as both work on the same `page` and `items`.
 */
function openDisplay() {
  const list = live.enter(() => {
    const { page, items } = useOfferList(goods);
    return { items, ...useDisplayedGoods(goods, page, items) };
  });
  const shownIds = () => list.items.value.filter(list.isDisplayed).map((item) => item.resource_id);
  return { list, shownIds };
}

test('what another teacher shows to the viewers is marked, too', async () => {
  // Faked before the scope opens, so that the polling timer is a fake one, too.
  vi.useFakeTimers();
  const { list, shownIds } = openDisplay();
  // Lets the first load settle with g1 before another teacher's choice is played.
  await vi.advanceTimersByTimeAsync(0);
  displayed = 'g3';
  await vi.advanceTimersByTimeAsync(DISPLAYED_GOODS_POLL_MS);
  expect(shownIds()).toEqual(['g3']);
  // Ends the polling before the real timers return.
  list.leave();
  vi.useRealTimers();
});

test.each([
  ['done', undefined, ['g2'], ''],
  ['done although its answer is lost', SILENCE, ['g2'], ''],
  ['told when the shop refuses it', REFUSAL, ['g1'], 'Not yours'],
])('showing goods to the viewers in place of others is %s', async (_what, failure, shown, said) => {
  const { list, shownIds } = openDisplay();
  // The rows must be there before the second one, g2, can be toggled.
  await vi.waitFor(() => expect(shownIds()).toEqual(['g1']));
  displayFailure = failure;
  await list.toggle(list.items.value[1]!);
  expect(shownIds()).toEqual(shown);
  // An empty `said` is contained in any text, so this line tells something only for the refusal.
  expect(document.body.textContent).toContain(said);
});

test('coupons come at once and are paged here', async () => {
  const { page, items, total } = live.enter(() => useOfferList(coupons));
  await vi.waitFor(() => expect([items.value.length, total.value]).toEqual([6, 8]));
  page.value = 2;
  // No waiting is needed: the second page is cut from the eight coupons already held, leaving ids
  // 7 and 8.
  expect(items.value.map(({ id }) => id)).toEqual([7, 8]);
  expect(live.asked('/_alive/client/get_goods_lists')).toHaveLength(1);
});

test('one thing is sent at a time, and what became of it is told', async () => {
  sendNormalIm.mockRejectedValueOnce(new Error('offline')).mockResolvedValue();
  const { send, sending } = live.enter(useOfferSending);
  const outcomes: boolean[] = [];
  live.im.on('cardSent', (isSent) => outcomes.push(isSent));
  // Not awaited on purpose: the card is still on its way when the coupon is tried, so that coupon
  // is dropped and never reaches `sendNormalIm`.
  const first = send(cards, { id: 'k', name: 'Group', secret: 1 });
  await send(coupons, { id: 'c' });
  await first;
  await send(coupons, { id: 'c', discount_way: 2, discount_percent: 85 });
  // The card failed and the later coupon arrived, and after both nothing is marked as being sent.
  expect([outcomes, sending.value]).toEqual([[false, true], undefined]);
  expect(sendNormalIm.mock.calls).toMatchObject([
    [{ content_type: 11, more_info: { id: 'k', name: 'Group', card_link: '' } }],
    [{ content_type: 12, more_info: { id: 'c', prePrice: '8', nextPrice: '.5' } }],
  ]);
  // A card's message is built from named fields, so others of the item stay behind.
  expect(JSON.stringify(sendNormalIm.mock.calls)).not.toContain('secret');
});

test('what is sent again after a lost answer is the same message, and later a new one', async () => {
  // Clears the calls of the test before, which would otherwise be counted among these three.
  sendNormalIm.mockReset().mockRejectedValueOnce(new Error('offline')).mockResolvedValue();
  const { send } = live.enter(useOfferSending);
  for (let times = 0; times < 3; times += 1) await send(coupons, { id: 'c' });
  const [lost, again, later] = sendNormalIm.mock.calls.map(([{ comment_id }]) => comment_id);
  expect(lost).toBe(again);
  expect(later).not.toBe(again);
});
