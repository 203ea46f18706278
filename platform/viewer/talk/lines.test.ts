import { expect, test } from 'vitest';
import { lineOf, readRecord } from './lines';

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
  ['a system record', readRecord('{"system_type":0,"system_action":"pauseLive"}')],
  ['no record', readRecord('hello')],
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
