/*
 * Checks how `lineOf` makes a line of a chat record, which words `wordsOf` finds for it, and how
 * `withKept` joins the page's lines with the kept ones. Records are made by spreading `said` and
 * changing a few fields, so each case shows just what matters to it. In the merging cases each
 * letter is the id of one line, and an order reads like a word.
 */
import { expect, test } from 'vitest';
import { wordsOf } from './content';
import { lineOf, withKept, type TalkLine } from './lines';

const said = { comment_id: 'a', content_type: 0, wx_nickname: 'Anna', user_type: 0, is_show: 1 };
/**
 * The first entry is expected as `small`; the other two share the address expected as `full`.
 */
const photo = [
  { DownUrl: 'http://a/small.jpg' },
  { DownUrl: 'http://a/full.jpg' },
  { DownUrl: 'http://a/full.jpg' },
];

test('a message looks the same whether it has just come or was kept', () => {
  expect(lineOf({ ...said, msg_content: 'Hello' })).toEqual(lineOf({ ...said, org_msg_content: 'Hello' }));
  const picture = { small: 'http://a/small.jpg', full: 'http://a/full.jpg' };
  const pictures = { ...said, content_type: 2 };
  expect(lineOf({ ...pictures, msg_content: photo })).toMatchObject({ picture });
  // Kept content is JSON text here, while the same pictures above come as an array; both must give
  // the same line.
  expect(lineOf({ ...pictures, org_msg_content: JSON.stringify(photo) })).toMatchObject({ picture });
});

test('a teacher’s notice stands in the words of this page, and what a viewer writes as it is', () => {
  const notice = { ...said, msg_content: 'Silence mode turned on' };
  // The two lines differ in `user_type` alone, so that decides whether the words are replaced.
  expect(lineOf({ ...notice, user_type: 1 })?.text).toBe('开启了禁言模式');
  expect(lineOf(notice)?.text).toBe('Silence mode turned on');
});

// Words are the note, then the title. A price of 2000 reads as ¥20, and the draw congratulates
// because its `winner_id` is the viewer id given to `wordsOf`.
test.each([
  ['a picture', 2, photo, '[图片]'],
  ['a coupon', 12, { title: '新人券', discount_way: 1, price: 2000 }, '优惠券：减 ¥20, 新人券'],
  ['a draw', 121, { form_title: '错题本', winner_name: 'Anna', winner_id: 'me' }, '恭喜你中奖了！, 错题本'],
  ['a voice', 3, { url: 'http://a/b.mp3' }, '语音'],
  ['an unknown card', 77, {}, '请在客户端查看这条消息'],
])('whoever hears the talk is told of %s', (_what, content_type, msg_content, words) => {
  expect(wordsOf(lineOf({ ...said, content_type, msg_content })!, 'me')).toBe(words);
});

// The object used as an id throws when turned into text, since its `toString` is no function; its
// type has to be checked first.
test.each([
  ['hidden', { ...said, is_show: 0 }],
  ['without an id', { content_type: 0, msg_content: 'x' }],
  ['under an id that is no text', { ...said, comment_id: { toString: 'x' } } as object],
  ['a system record', { system_type: 0, system_action: 'pauseLive' } as object],
])('nothing is shown of a message that is %s', (_what, record) => {
  expect(lineOf(record)).toBeUndefined();
});

test('a broken picture or a script in its address gives no picture', () => {
  const message = { ...said, content_type: 2 };
  // JSON that breaks off must neither throw nor give a picture.
  expect(lineOf({ ...message, msg_content: '[{' })?.picture).toBeUndefined();
  expect(
    lineOf({ ...message, msg_content: [photo[0]!, { DownUrl: 'javascript:alert(1)' }] })?.picture,
  ).toBeUndefined();
  // A drawing can keep the page busy for hours.
  const drawing = { ...message, msg_content: [photo[0]!, { DownUrl: 'http://a/full.svg' }] };
  // The small picture is a plain photo, yet the drawing behind it is enough to refuse both; from
  // `user_type` 1 the same message keeps its picture.
  expect(lineOf(drawing)?.picture).toBeUndefined();
  expect(lineOf({ ...drawing, user_type: 1 })?.picture).toBeDefined();
});

// The columns are the lines on the page, the kept ones, the ids heard of before, the result and
// `isAll`. With `abcd`, `bd` and `abc`, c goes because it was heard of and is no longer kept. The
// a is older than the oldest kept line, so it stays unless `isAll` is true.
test.each([
  ['that came in meanwhile stay behind', 'abcd', 'bc', '', 'abcd'],
  ['that are not kept stay where they were said', 'axbc', 'abcd', '', 'axbcd'],
  ['that were taken back go', 'abcd', 'bd', 'abc', 'abd'],
  ['that were taken back go, the oldest too', 'abcd', 'bd', 'abc', 'bd', true],
  ['from before a long break stay in front', 'abx', 'mno', 'ab', 'abmnox'],
  ['of a viewer who has just entered follow', 'x', 'mno', '', 'mnox'],
])('lines %s', (_which, lines, kept, heard, expected, isAll = false) => {
  const linesOf = (ids: string) => [...ids].map((id) => ({ id }) as TalkLine);
  const merged = withKept(linesOf(lines), linesOf(kept), new Set(heard), true, isAll);
  expect(merged.map(({ id }) => id).join('')).toBe(expected);
});
