import { expect, test } from 'vitest';
import { maskedText } from './masking';

test.each<[unknown, string]>([
  [{ token: 'abc', role: 0 }, '{"token":"***","role":0}'],
  [
    { body: JSON.stringify({ user_sign: 'a"b', id: 7 }) },
    '{"body":"{\\"user_sign\\":\\"***\\",\\"id\\":7}"}',
  ],
  ['{"credentials":{"id":"i","more":{"key":"k"}},"region":"r"}', '{"credentials":***,"region":"r"}'],
  [
    { credentials: { id: 'i' }, list: [{ phone_code: 12 }] },
    '{"credentials":"***","list":[{"phone_code":"***"}]}',
  ],
  [
    {
      room: JSON.stringify({ push_url: 'rtmp://h/a', id: 7 }),
      more: [{ streamName: 'live_1', pushUrl: '' }],
    },
    '{"room":"{\\"push_url\\":\\"***\\",\\"id\\":7}","more":[{"streamName":"***","pushUrl":""}]}',
  ],
  ['phone_code=1234&phone=138', 'phone_code=***&phone=138'],
  ['params[token]=abc&x=1', 'params[token]=***&x=1'],
  ['{"new_password":"","ok":true}', '{"new_password":"***","ok":true}'],
  ['userSig: eJw1 userId: 5', 'userSig: *** userId: 5'],
  ['%7B%22token%22%3A%22abc%22%7D', '%7B%22token%22%3A***'],
  [
    'GET https://h.example/course/list?page=2&token=abc&sv=Linux&dn=00:11&role=0 failed',
    'GET https://h.example/course/list?page=2 failed',
  ],
  ['https://h.example/a?token=abc', 'https://h.example/a'],
  ['design: blue, signed in', 'design: blue, signed in'],
  [{ at: new Date(0) }, '{"at":"1970-01-01T00:00:00.000Z"}'],
  [undefined, 'undefined'],
])('%j is logged without its secrets', (value, expected) => {
  expect(maskedText(value)).toBe(expected);
});

test('a value that holds itself can still be logged', () => {
  const value: Record<string, unknown> = { id: 1 };
  value.self = value;
  expect(maskedText(value)).toBe('{"id":1,"self":"[circular]"}');
});
