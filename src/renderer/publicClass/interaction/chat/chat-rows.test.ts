// @vitest-environment happy-dom
import { beforeEach, expect, test } from 'vitest';
import { openLive } from '../../testing/open-live';
import { rowOf, trueQuote, webAddress, type ChatRow } from './chat-row';
import { useChatStore } from './chat-store';
import { discountOf, thresholdOf, validityOf } from './kinds/coupon';
import { priceOf } from './kinds/goods';

// `rowOf` asks the stores whether an author is the user, so a live must be open. `void` keeps the
// result from Vitest, which would run a returned function as a cleanup.
beforeEach(() => void openLive());

/**
 * By default a plain text. The result can be undefined, as for a record without an id, hence the
 * `!` and `?.` of the callers.
 */
const row = (record: object, isLive = true) =>
  rowOf({ comment_id: 'c1', content_type: 0, ...record }, isLive);

// An open address becomes https, except on this computer. Turning the last value into a string
// would throw, since its `toString` is no function.
test.each([
  ['an address of the web', 'https://a.example/1.png', 'https://a.example/1.png'],
  ['an open one', 'http://a.example/1.png', 'https://a.example/1.png'],
  ['of this computer', 'http://127.0.0.1:8/1.png', 'http://127.0.0.1:8/1.png'],
  ['a script', 'javascript:alert(1)', ''],
  ['a local file', 'file:///etc/passwd', ''],
  ['no text at all', { toString: 1 }, ''],
])('%s as the address of a picture', (_what, given, address) => expect(webAddress(given)).toBe(address));

test('kept and live pictures are the same', () => {
  const list = [{ DownUrl: 'https://a.example/s.png' }, { DownUrl: 'https://a.example/f.png' }];
  const picture = { small: 'https://a.example/s.png', full: 'https://a.example/f.png' };
  // The first entry is the small picture, the second the full one. Live content comes as a list,
  // kept content as JSON under another name.
  expect(row({ content_type: 2, msg_content: list })?.picture).toEqual(picture);
  expect(row({ content_type: 2, org_msg_content: JSON.stringify(list) })?.picture).toEqual(picture);
  const reply = row({ src_user_id: 'u', src_nick_name: 'Li', org_src_msg_content: JSON.stringify(list) });
  expect(reply?.quote).toMatchObject({ name: 'Li', text: '', picture });
});

// For a viewer one drawing is enough to drop the whole picture, even with a harmless small one.
test.each([
  ['a viewer', 0, undefined],
  ['a teacher', 1, { small: 'https://a.example/s.png', full: 'https://a.example/f.svg' }],
])('a drawing that can freeze the page is shown of %s: %j', (_who, user_type, picture) => {
  const list = [{ DownUrl: 'https://a.example/s.png' }, { DownUrl: 'https://a.example/f.svg' }];
  expect(row({ content_type: 2, user_type, msg_content: list })?.picture).toEqual(picture);
  const reply = row({ src_user_id: 'u', src_comment_id: 'gone', src_msg_content: list })!;
  // With no rows to compare, the quote is all there is, and its picture must pass the same check.
  expect(trueQuote(reply.quote!, []).picture).toBeUndefined();
});

test.each([
  ['the message itself', 'lesson', 'Li', 'Page 3', ['Li', 'Page 3']],
  ['an answer to it, under its id', 'lesson', 'Wu', 'Page 4?', ['Wu', 'Page 4?']],
  ['what nobody has said', 'lesson', 'Li', 'No exam', ['Li', 'Page 3']],
  ['a message that is not here', 'older', 'Li', 'Hello', ['Li', 'Hello']],
])('a quote of %s', (_what, src_comment_id, src_nick_name, src_msg_content, expected) => {
  const quote = { src_comment_id, src_user_id: 'u_t1', src_nick_name, src_msg_content };
  // The second row gets the quote's fields, too. Where these name `lesson`, it counts as an answer
  // to it, and its own name and text may be quoted. Words that match neither row fall back to
  // those of `lesson`; an unknown id leaves the quote as it came.
  const rows = [
    row({ comment_id: 'lesson', wx_nickname: 'Li', msg_content: 'Page 3' })!,
    row({ comment_id: 'answer', wx_nickname: 'Wu', msg_content: 'Page 4?', ...quote })!,
  ];
  const { name, text } = trueQuote(row(quote)!.quote!, rows);
  expect([name, text]).toEqual(expected);
});

test('whatever a peer sends becomes a row or nothing', () => {
  expect(row({ comment_id: undefined })).toBeUndefined();
  expect(row({ content_type: 'x' })).toBeUndefined();
  const odd = {
    msg_content: { a: 1 },
    wx_nickname: [],
    more_info: 'no JSON',
    src_user_id: {},
    user_type: null,
  };
  // None of these may throw: values of the wrong shape become empty text, no fields or no quote.
  expect(row(odd)).toMatchObject({ text: '', name: '', more: {}, quote: undefined, isTeacher: false });
  expect(row({ content_type: 2, msg_content: '{"broken' })?.picture).toBeUndefined();
  expect(row({ content_type: '0', msg_content: 42 })?.text).toBe('42');
});

test('discount and validity of coupons', () => {
  // Prices are in hundredths, so 550 is ￥5.50. The parts are joined here because `discountOf`
  // gives them apart.
  const amount = (price: number) => discountOf({ discount_way: 1, price }).join('');
  expect([500, 1000, 550].map(amount)).toEqual(['￥5', '￥10.00', '￥5.50']);
  expect(discountOf({ discount_way: 2, discount_percent: 85 })).toEqual(['8', '.5折']);
  expect(validityOf({ valid_day: 7, valid_after: 1 })).toEqual(['领取次日7天内有效']);
});

test.each([
  [{ price: 1000 }, '￥10', '无门槛'],
  [{ price: 1005, require_price: 10000 }, '￥10.05', '满￥100减￥10.05'],
])('the teacher reads of the coupon %j before it is sent', (fields, discount, threshold) => {
  // With `false` as the second argument 1000 reads ￥10, not ￥10.00 as above. Without
  // `require_price` there is no threshold.
  const coupon = { discount_way: 1, ...fields };
  expect([discountOf(coupon, false).join(''), thresholdOf(coupon, false)]).toEqual([discount, threshold]);
});

// Prices may be text, and 0 is free, while a `line_price` of 0 shows nothing. During the activity
// its price comes first, and the usual 9900 moves to the place of the former one.
test.each([
  [{ price: 990, line_price: 0 }, ['￥9.9', '', '']],
  [{ price: '0', line_price: '500' }, ['免费', '￥5', '']],
  [
    { price: 9900, line_price: 0, is_activity: 1, activity_type: 8, activity_price: 1990 },
    ['￥19.9', '￥99', '秒杀'],
  ],
])('price of %j', (goods, texts) => {
  const { now, before, activity } = priceOf(goods);
  expect([now, before, activity]).toEqual(texts);
});

const some = (from: number, count: number, isLive: boolean): ChatRow[] =>
  Array.from({ length: count }, (_, index) => row({ comment_id: `c${from + index}` }, isLive)!);

test('the older half of the live messages makes room, but not while somebody reads them', () => {
  const chat = useChatStore();
  chat.addBefore(some(0, 300, false));
  chat.isAtStart = true;
  // Exactly 1000 live rows are still within the limit, so nothing goes yet.
  chat.add(some(300, 1000, true));
  expect(chat.rows).toHaveLength(1300);
  const answered = (chat.replyTo = chat.rows[301]);
  chat.isReading = true;
  chat.add(some(1300, 1, true));
  // 1001 live rows are over the usual limit, but reading raises it to 10,000.
  expect(chat.rows).toHaveLength(1301);
  chat.isReading = false;
  chat.add(some(1301, 1, true));
  // Of 1002 live rows half, 501, go together with the 300 before them: `c0` to `c800`. That leaves
  // 501, from `c801` on.
  expect([chat.rows[0]?.id, chat.rows.length, chat.rows.at(-1)?.id]).toEqual(['c801', 501, 'c1301']);
  // Without a hole between what stays and what the history brings.
  expect(chat.isAtStart).toBe(false);
  // `c301` has only made room. Had it been taken back, the answer to it would have been dropped.
  expect(chat.replyTo).toBe(answered);
  // What has gone can come back with a page of the history.
  chat.renew(some(800, 2, false), new Set());
  // Trimming forgot the id of `c800`, so it isn't refused as a duplicate. It lands before `c801`,
  // which is still known.
  expect(chat.rows[0]?.id).toBe('c800');
});
