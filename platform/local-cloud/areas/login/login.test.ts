/*
 * Tests logging in by password, code and QR, and linking a phone and password afterwards, through
 * requests to a running test platform. One platform serves all tests, so accounts and sessions
 * last from one test to the next. `ask` gives the whole answer with its code, `get` only the data.
 * The order matters: a number must be unknown in the first tests before the second signs it up.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { encodeForm, startTestPlatform, type TestPlatform } from '../../test-platform';

const LOGIN = 'open/qv.big_class.login';
const WHO = 'open/qv.big_class.wechat.training_login';

let platform: TestPlatform;
// `void` drops the assigned value, as vitest takes a function returned from beforeAll for a
// cleanup.
beforeAll(async () => void (platform = await startTestPlatform()));
afterAll(() => platform.close());

// The last column is the expected answer code. An empty phone with a code fails with 1, by the
// check of the number that comes before the code's. The last row makes sure that empty fields do
// not open an account that has neither phone nor password.
test.each([
  ['password', { phone: '13800000001', type: 2, password: 'demo1234' }, 0],
  ['wrong password', { phone: '13800000001', type: 2, password: 'demo12345' }, 400],
  ['code', { phone: '13800000001', type: 1, phone_code: '123456' }, 0],
  ['wrong code', { phone: '13800000001', type: 1, phone_code: '654321' }, 400],
  ['unknown phone', { phone: '13900000000', type: 2, password: 'demo1234' }, 400],
  ['code but no phone', { phone: '', type: 1, phone_code: '123456' }, 1],
  ['account without phone', { phone: '', type: 2, password: '' }, 400],
])('phone login with %s', async (_name, fields, code) => {
  const answer = await platform.guest.ask(LOGIN, fields);
  expect(answer.code).toBe(code);
  expect(answer.msg).not.toBe('');
  if (code === 0) {
    // The token has to work in a second request, not just look right in the first.
    expect(await platform.guest.get(WHO, { token: answer.data.token })).toMatchObject({
      token: answer.data.token,
      unionid: 'un_t1',
      is_teacher: 1,
      is_bind_phone: 1,
    });
  }
});

test('a code signs a new phone number up, once', async () => {
  const fields = { phone: '13900000000', type: 1, phone_code: '123456' };
  const { token, unionid } = await platform.guest.get(LOGIN, fields);
  expect(await platform.guest.get(WHO, { token })).toMatchObject({
    unionid,
    phone_number: fields.phone,
    is_bind_phone: 1,
    is_set_password: 0,
  });
  // The same code and number again find the account made above instead of making another.
  expect(await platform.guest.get(LOGIN, fields)).toMatchObject({ unionid });

  // A reset ends the sessions, and the tests below start without the account signed up here.
  await platform.hook('reset', {});
  expect((await platform.guest.ask(WHO, { token })).code).toBe(401);
});

test('a QR code logs in whoever confirms it, once', async () => {
  const { token, redirect_uri } = await platform.guest.get('open/qv.big_class.wechat.get_config');
  // Until somebody confirms, the token belongs to nobody.
  expect((await platform.guest.ask(WHO, { token })).code).not.toBe(0);

  expect(await (await fetch(redirect_uri)).text()).toContain('林晓雯');
  const confirm = (unionid: string) =>
    fetch(redirect_uri, { method: 'POST', body: encodeForm({ token, unionid }) });
  expect((await confirm('un_w1')).status).toBe(200);
  expect(await platform.guest.get(WHO, { token })).toMatchObject({ unionid: 'un_w1', is_bind_phone: 0 });
  // The ticket is used up by the first confirmation, so a second person cannot take over the
  // token, as the next line checks.
  expect((await confirm('un_t1')).status).toBe(404);
  expect(await platform.guest.get(WHO, { token })).toMatchObject({ unionid: 'un_w1' });
});

test('an account without phone gets one, then a password of its own; logging out ends the token', async () => {
  const { token } = await platform.guest.get('open/qv.big_class.wechat.get_config');
  await fetch(`${platform.cloud.origin}/local/qr`, {
    method: 'POST',
    body: encodeForm({ token, unionid: 'un_w1' }),
  });
  // A number that no account has yet; the one tried first below belongs to un_t1.
  const phone = '13700000000';
  const bind = (number: string) =>
    platform.guest.ask('user/qv.big_class.bind_phone_number', { token, phone: number, phone_code: 123456 });
  expect(await bind('13800000001')).toMatchObject({ code: 400, msg: '该手机号已绑定其他账号' });
  expect((await bind(phone)).code).toBe(0);

  // Both passwords are the same unless a second one is given, which tests the mismatch.
  const change = (password: string, confirem_password = password) =>
    platform.guest.ask('user/qv.big_class.set_password', {
      token,
      phone,
      phone_code: 123456,
      password,
      confirem_password,
    });
  // Eight letters would fail as well: what is missing is a digit.
  expect((await change('letters')).code).toBe(400);
  expect((await change('letters1', 'letters2')).code).toBe(400);
  expect((await change('letters1')).code).toBe(0);
  // Logs in with the new phone and password together, which proves that both were stored.
  expect((await platform.guest.ask(LOGIN, { phone, type: 2, password: 'letters1' })).code).toBe(0);

  await platform.guest.get('open/qv.big_class.wechat.logout', { token });
  expect((await platform.guest.ask(WHO, { token })).code).toBe(401);
});
