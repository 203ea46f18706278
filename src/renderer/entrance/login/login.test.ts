// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { FileStates } from '@foundation/courseware';
import { QrStates } from '../account/qr-states';
import { useLoginGuard } from '../home/use-login-guard';
import { refusal, SILENCE, startEntrance, TEACHER } from '../testing/entrance';
import { useDebugMenu } from './use-debug-menu';
import { useLoginPage } from './use-login-page';
import { usePhoneLogin } from './use-phone-login';
import { useQrCode } from './use-qr-code';

/**
 * The route that checks a login. Each test gives it an answer of its own, and `asked(CHECK)` lists
 * the requests that reached it.
 */
const CHECK = 'wechat.training_login';

// The waits under test last up to 13 seconds, so every test steps the clock by hand.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  // What a test has left waiting runs while the clock is still the fake one, so this has to stand
  // before the return to real timers.
  vi.runOnlyPendingTimers();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('somebody logged in comes to the course home as soon as the server is back', async () => {
  let isSilent = true;
  // A silent server does not refuse at once: the request hangs for 10 seconds and then fails,
  // which is longer than the login page is willing to wait.
  const fail = () => new Promise((_resolve, reject) => setTimeout(() => reject(SILENCE), 10_000));
  const { enter, router } = startEntrance(
    { [CHECK]: () => (isSilent ? fail() : TEACHER) },
    { token: 'stored', loginType: 1 },
  );
  const { loginType, isServerSilent } = enter(useLoginPage);
  // The page waits 3000 ms for the check. At 2900 ms the login type is still unknown, and at 3100
  // ms the stored type 1 appears, although the check is still running.
  await vi.advanceTimersByTimeAsync(2900);
  expect(loginType.value).toBeUndefined();
  await vi.advanceTimersByTimeAsync(200);
  expect([loginType.value, isServerSilent.value]).toEqual([1, true]);

  // The request under way has already chosen to fail, so only a later check, started by the
  // recovery, can lead to the course home.
  isSilent = false;
  await vi.advanceTimersByTimeAsync(10_000);
  expect(router.currentRoute.value.name).toBe('classList');
});

test('a login that the key store gives late leads on from the login page', async () => {
  const { enter, router, shell, asked } = startEntrance({ [CHECK]: () => TEACHER });
  const { loginType } = enter(useLoginPage);
  await vi.advanceTimersByTimeAsync(100);
  expect(loginType.value).toBe(0);
  shell.receive('loginFound', ['late']);
  await vi.advanceTimersByTimeAsync(100);
  // The match covers the whole list, so it also shows that the check on mounting sent no request
  // while there was no token.
  expect(asked(CHECK)).toMatchObject([{ token: 'late' }]);
  expect(router.currentRoute.value.name).toBe('classList');
});

test('a logout asks before it ends uploads', async () => {
  // The record is stored under its own key and that key is in `file_key_list`. Its state is what
  // makes the logout ask first.
  const upload = { fileKey: 'file_1', fileName: 'a.pdf', state: FileStates.UPLOADING };
  const { enter, asked, shell } = startEntrance(
    { [CHECK]: () => TEACHER },
    { token: 'stored', file_key_list: ['file_1'], file_1: upload },
  );
  const { handleLogout } = enter(useLoginGuard);
  // Cancel comes first, then confirm. The index doubles as the number of logouts the server should
  // have seen: 0 after the first answer, 1 after the second.
  const answers = ['取消', '确定'];
  for (const [logouts, answer] of answers.entries()) {
    // Not awaited here, because the promise stays open until a button of the dialog is clicked.
    const left = handleLogout();
    await vi.advanceTimersByTimeAsync(100);
    const buttons = [...document.querySelectorAll<HTMLElement>('[role=dialog] button')];
    // The last match is taken, so that a dialog of the earlier round that is still in the document
    // does not get the click.
    buttons.findLast(({ textContent }) => textContent?.includes(answer))!.click();
    await left;
    expect(asked('wechat.logout')).toHaveLength(logouts);
    await vi.advanceTimersByTimeAsync(1000);
  }
  expect(shell.settings).not.toHaveProperty('token');
});

test('a login that has ended elsewhere leads to the login page and is told once', async () => {
  let hasEnded = false;
  // Wraps an answer so that one flag turns all wrapped routes to 401 at the same moment, as when
  // the login ends on the server.
  const endable = (answer: unknown) => () => {
    if (hasEnded) throw refusal(401, 'Log in again');
    return answer;
  };
  const { enter, router, services } = startEntrance(
    { [CHECK]: endable(TEACHER), 'class.list': endable({ class_list: [] }) },
    { token: 'stored' },
  );
  // The user has to be on the course home first, or arriving at the login page would prove
  // nothing.
  await router.push({ name: 'classList' });
  enter(useLoginGuard);
  await vi.advanceTimersByTimeAsync(100);

  hasEnded = true;
  // Two requests are refused together, yet the message may appear only once. Both reject, hence
  // `allSettled`.
  const requests = [1, 2].map((page) => services.lesson.getCourseList(2, page, 10, ''));
  await Promise.allSettled(requests);
  await vi.advanceTimersByTimeAsync(100);
  expect(router.currentRoute.value.name).toBe('login');
  expect(document.body.textContent.match(/Log in again/g)).toHaveLength(1);
});

test('the code comes by itself once the server is back, and nothing is asked after the page has gone', async () => {
  let isSilent = true;
  const { enter, asked } = startEntrance({
    'wechat.get_config': () =>
      isSilent ? Promise.reject(SILENCE) : { token: 'qr', redirect_uri: 'http://127.0.0.1/qr', state: 's' },
    [CHECK]: () => Promise.reject(refusal(401)),
  });
  const { qrState, leave } = enter(useQrCode);
  await vi.advanceTimersByTimeAsync(100);
  expect(qrState.value).toBe(QrStates.FAILED);

  isSilent = false;
  await vi.advanceTimersByTimeAsync(13_000);
  // `useQrCode` sets this state only on a `login-callback` event, so the code was fetched again
  // and its polling reported back, without any call from the test.
  expect(qrState.value).toBe(QrStates.SHOWN);
  leave();
  // Counted after leaving, so that a poll sent before does not blur the comparison.
  const before = asked(CHECK).length;
  await vi.advanceTimersByTimeAsync(10_000);
  expect(asked(CHECK)).toHaveLength(before);
});

test('a code that has run out while the computer slept is renewed', async () => {
  const { enter, asked, shell } = startEntrance();
  enter(useQrCode);
  shell.receive('screenReload');
  await vi.advanceTimersByTimeAsync(100);
  // One request comes from mounting, the second from the `screenReload` event.
  expect(asked('wechat.get_config')).toHaveLength(2);
});

test('a phone login goes on to the course home, and a refused one says why', async () => {
  let isRefused = true;
  const { enter, router, asked } = startEntrance({
    login: () => {
      if (isRefused) throw refusal(400, 'Wrong password');
      return { token: 'new', unionid: 'un_t1' };
    },
  });
  const { type, values, canSubmit, login } = enter(usePhoneLogin);
  // Type 2 is the password form. The SMS code stays empty throughout, so `canSubmit` can only turn
  // true if it looks at the password.
  type.value = 2;
  Object.assign(values, { phone: '1380000000', password: 'demo1234' });
  // Ten digits are one too few; the number with eleven passes.
  expect(canSubmit.value).toBe(false);
  values.phone = '13800000001';
  expect(canSubmit.value).toBe(true);
  // Resolves in spite of the refusal: the submit wrapper turns the error into a message on the
  // page.
  await login();
  expect(document.body.textContent).toContain('Wrong password');
  isRefused = false;
  await login();
  // The type goes out as the string '2' although the form holds a number, and the unused SMS code
  // is not sent.
  expect(asked('login').at(-1)).toEqual({ phone: '13800000001', type: '2', password: 'demo1234' });
  expect(router.currentRoute.value.name).toBe('classList');
});

// Each number is the pause in milliseconds before a click. In the last row the 600 ms exceed the
// allowed 500, so the count starts again at the fifth click and ends at five.
test.each([
  ['nine quick clicks', [0, 0, 0, 0, 0, 0, 0, 0, 0], 1],
  ['eight', [0, 0, 0, 0, 0, 0, 0, 0], 0],
  ['nine with a pause', [0, 0, 0, 0, 600, 0, 0, 0, 0], 0],
])('%s on the logo open the debug menu: %o', (_name, pauses, opened) => {
  const { enter, shell } = startEntrance();
  const { openDebugMenu } = enter(useDebugMenu);
  for (const pause of pauses) {
    vi.advanceTimersByTime(pause);
    openDebugMenu();
  }
  expect(shell.sent.filter(({ channel }) => channel === 'openDebugMenu')).toHaveLength(opened);
});
