// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { refusal, SILENCE, startEntrance, TEACHER, type Answers } from '../testing/entrance';
import type { UserService } from './user-service';

/**
 * The tail of the command's path, used as a key both for stubbing answers and for counting
 * requests.
 */
const CHECK = 'wechat.training_login';
/**
 * Throws instead of answering, so the client sees a refusal with code 401, as it does while a code
 * is unscanned.
 */
const notScanned = () => {
  throw refusal(401, 'Waiting for the scan');
};
const QR_CODE = {
  'wechat.get_config': () => ({ token: 'qr-token', redirect_uri: 'http://127.0.0.1/qr', state: 's' }),
};

// Polling runs on setInterval, so the clock has to be faked before a test starts a poll.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/**
 * Has to be called before the poll starts, or early states are missed. The array is live: it keeps
 * filling after it is returned.
 */
function statesOf(user: UserService): number[] {
  const states: number[] = [];
  user.on('login-callback', (state) => states.push(state));
  return states;
}
/**
 * The async variant also lets promises settle between timers, so the answer to one poll is handled
 * before the next is due.
 */
const seconds = (count: number) => vi.advanceTimersByTimeAsync(count * 1000);

// The last column counts requests over two checks. A confirmed login is remembered, so 1; a failed
// check is repeated, so 2; without a stored token nothing is asked, so 0. Only silence and server
// faults count as a silent server, not a 401.
test.each<[string, Answers[string], { token?: string }, boolean, boolean, number]>([
  ['a valid login', () => TEACHER, { token: 'stored' }, true, false, 1],
  ['a login that ended', notScanned, { token: 'stored' }, false, false, 2],
  ['a silent server', () => Promise.reject(SILENCE), { token: 'stored' }, false, true, 2],
  ['a server fault', () => Promise.reject(refusal(199)), { token: 'stored' }, false, true, 2],
  ['no stored login', () => TEACHER, {}, false, false, 0],
])('%s is told from the others', async (_name, answer, settings, isLoggedIn, isSilent, requests) => {
  const { services, asked } = startEntrance({ [CHECK]: answer }, settings);
  await expect(services.user.checkLoginState()).resolves.toBe(isLoggedIn);
  expect(services.user.isServerSilent).toBe(isSilent);
  await expect(services.user.checkLoginState()).resolves.toBe(isLoggedIn);
  expect(asked(CHECK)).toHaveLength(requests);
});

test('a login that comes while an old one is checked stays', async () => {
  let answerCheck = (_user: object) => {};
  const { services, shell } = startEntrance(
    {
      // Only the check of the old token hangs, and its resolve is kept for later; other tokens are
      // answered at once.
      [CHECK]: ({ token }) =>
        token === 'old' ? new Promise((resolve) => (answerCheck = resolve)) : { ...TEACHER, token },
      login: () => ({ token: 'new', unionid: 'un_t1' }),
    },
    { token: 'old' },
  );
  const checked = services.user.checkLoginState();
  await services.user.login({ phone: '13800000001', type: 1, phone_code: '123456' });
  // The old check is answered last, after the new login. It must still resolve to true, but the
  // stored token has to remain the new one.
  answerCheck({ ...TEACHER, token: 'old' });
  await expect(checked).resolves.toBe(true);
  expect(shell.settings.token).toBe('new');
});

test('a code that nobody scans runs out after its last poll', async () => {
  const { services, asked } = startEntrance({ ...QR_CODE, [CHECK]: notScanned });
  const states = statesOf(services.user);
  await services.user.getQrCode('code');
  // 60 polls, one every 2 seconds, take 120 seconds; the other 80 show that no further poll
  // follows.
  await seconds(200);
  // The first 59 failures report 1, still logged out; the 60th is the last and reports -1.
  expect(states).toEqual([...Array(59).fill(1), -1]);
  expect(asked(CHECK)).toHaveLength(60);
});

test('a failure that arrives after the scan changes nothing', async () => {
  const waiting: ((reason: unknown) => void)[] = [];
  const { services, shell } = startEntrance({
    ...QR_CODE,
    // The polls at 2 and 4 seconds hang and leave their reject functions in waiting; the third, at
    // 6 seconds, is answered with a login.
    [CHECK]: () =>
      waiting.length < 2
        ? new Promise((_resolve, reject) => waiting.push(reject))
        : { ...TEACHER, token: '' },
  });
  const states = statesOf(services.user);
  await services.user.getQrCode('code');
  await seconds(6);
  // Both hanging polls fail only now, after the login, and must not add a state to the single 0.
  waiting.forEach((reject) => reject(refusal(401)));
  await seconds(4);
  expect(states).toEqual([0]);
  // The answer's own token is empty, so the token that came with the code is the one stored.
  expect(shell.settings).toMatchObject({ token: 'qr-token', unionid: 'un_t1', nickname: 'Lin' });
  await expect(services.user.checkLoginState()).resolves.toBe(true);
});

test('a code that arrives after the user has turned away is not waited for', async () => {
  const { services, asked } = startEntrance({
    ...QR_CODE,
    get_bind_wx_qrcode: QR_CODE['wechat.get_config'],
    [CHECK]: () => TEACHER,
  });
  // Not awaited on purpose: both timers are cleared while the codes are still on their way. A poll
  // begun afterwards would show up within the 10 seconds below.
  const codes = [services.user.getQrCode('code'), services.user.getBindWechatQrCode('code')];
  services.user.clearLoginTimer();
  services.user.clearBindWechatTimer();
  await Promise.all(codes);
  await seconds(10);
  expect([...asked(CHECK), ...asked('phone_check_wx_bind')]).toEqual([]);
});

// Each row lists the answer codes in turn, the number of polls and the event's values. Code 1
// means keep waiting, 5 ends the wait at the second poll, and -11, a broken connection, is
// survived, so the 0 after it counts as a scan at the third.
test.each([
  ['a refusal', [1, 5], 2, [false, 'Bound to somebody else']],
  ['two minutes without a scan', [1], 59, [false, '绑定微信超时，请稍后再试']],
  ['a scan, also after a break in the connection', [1, -11, 0], 3, [true]],
])('waiting for WeChat ends with %s', async (_name, codes, polls, outcome) => {
  const { services, asked } = startEntrance({
    get_bind_wx_qrcode: () => ({ redirect_uri: 'http://127.0.0.1/qr', state: 's' }),
    phone_check_wx_bind: () => {
      // The last code stays in the list and repeats: [1] refuses each poll with 1 until the wait
      // times out after 59 of them.
      const code = codes.length > 1 ? codes.shift()! : codes[0]!;
      if (code) throw refusal(code, 'Bound to somebody else');
    },
  });
  const outcomes: unknown[] = [];
  services.user.on('bindWechat-callback', (...values) => outcomes.push(values));
  await services.user.getBindWechatQrCode('code');
  // Well past the time limit, so the counts below also prove that polling has stopped.
  await seconds(200);
  expect(outcomes).toEqual([outcome]);
  expect(asked('phone_check_wx_bind')).toHaveLength(polls);
});

test('a logout that fails keeps the login', async () => {
  let isRefused = true;
  const { services, shell } = startEntrance(
    {
      [CHECK]: () => TEACHER,
      'wechat.logout': () => {
        // Read at each request, so flipping the flag lets the second logout through.
        if (isRefused) throw refusal(5, 'Not now');
      },
    },
    { token: 'stored' },
  );
  await services.user.checkLoginState();
  await expect(services.user.logout()).rejects.toThrow('Not now');
  // The refused logout must leave the token in the settings, or the user would be logged out here
  // but not on the server.
  expect(shell.settings.token).toBe(TEACHER.token);

  isRefused = false;
  await services.user.logout();
  expect(shell.settings).not.toHaveProperty('token');
  await expect(services.user.checkLoginState()).resolves.toBe(false);
});

test('who has logged out stays out, whatever was still on its way', async () => {
  let answerLate = (_user: object) => {};
  const answers: Answers = { [CHECK]: () => TEACHER };
  const { services, shell } = startEntrance(answers, { token: 'stored' });
  await services.user.checkLoginState();
  // Replaced after the start: the login is confirmed first, and only the next request hangs.
  answers[CHECK] = () => new Promise((resolve) => (answerLate = resolve));
  const asked = services.user.getUserInfo();
  await services.user.logout();
  // Arrives after the logout with a valid user, which must not bring the token back.
  answerLate(TEACHER);
  await asked;
  expect(shell.settings).not.toHaveProperty('token');
  await expect(services.user.checkLoginState()).resolves.toBe(false);
});

test('the report of a class that has ended goes out once', async () => {
  const { services, asked } = startEntrance(
    {},
    { autoReportData: JSON.stringify({ lessonId: '1001', appId: 'shop' }) },
  );
  await services.user.autoErrorReport('{}', 'u1', 1);
  await services.user.autoErrorReport('{}', 'u1', 1);
  // Two calls, one request: the first removes the stored record, so the second has nothing to
  // send. Recorded fields are text, hence '1' for the number 1.
  expect(asked('user.feedback_add')).toMatchObject([{ lesson_id: '1001', app_id: 'shop', tt: '1' }]);
});
