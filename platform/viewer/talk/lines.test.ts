import { expect, test } from 'vitest';
import { lineOf, withKept, type TalkLine } from './lines';

const said = { comment_id: 'a', content_type: 0, wx_nickname: 'Anna', user_type: 0, is_show: 1 };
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
  expect(lineOf({ ...pictures, org_msg_content: JSON.stringify(photo) })).toMatchObject({ picture });
});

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
  expect(lineOf({ ...message, msg_content: '[{' })?.picture).toBeUndefined();
  expect(
    lineOf({ ...message, msg_content: [photo[0]!, { DownUrl: 'javascript:alert(1)' }] })?.picture,
  ).toBeUndefined();
});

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
