// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { refusal, SILENCE, startEntrance, TEACHER, type Answers } from '../testing/entrance';
import { useBindPhone } from './use-bind-phone';
import { useBindWechat } from './use-bind-wechat';
import { useSetPassword } from './use-set-password';
import { useSmsCode } from './use-sms-code';
import { useVerifyPhone } from './use-verify-phone';

const SEND = 'other.send_sms_code_not_verify';

beforeEach(() => void vi.useFakeTimers());
// Leftover timers run while the clock is still fake, before the real one is put back and the
// stubbed globals go.
afterEach(() => {
  vi.runOnlyPendingTimers();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('a double click sends one SMS, and the next one waits a minute', async () => {
  const { enter, asked } = startEntrance();
  const { getSmsCode, isWaiting, label } = enter(() => useSmsCode(() => '13800000001'));
  getSmsCode();
  getSmsCode();
  // By now both clicks have been handled and the countdown stands at its full 60.
  await vi.advanceTimersByTimeAsync(150);
  expect([isWaiting.value, label.value]).toEqual([true, '重新获取(60s)']);
  getSmsCode();
  await vi.advanceTimersByTimeAsync(1000);
  expect(label.value).toBe('重新获取(59s)');
  // The array has to match in length too, so a second SMS from any of the three calls would fail
  // here.
  expect(asked(SEND)).toMatchObject([{ phone: '13800000001', nation_code: '86' }]);
  // Together with the second above this makes the whole minute that the label counts down.
  await vi.advanceTimersByTimeAsync(59_000);
  expect(isWaiting.value).toBe(false);
});

// The text that comes with code 1 is shown as it is; for 10001 and 7 a general one replaces the
// 'x'.
test.each<[unknown, string]>([
  [refusal(1, 'Too many today'), 'Too many today'],
  [refusal(10001, 'x'), '服务器异常'],
  [refusal(7, 'x'), '网络异常，请检查网络'],
  [SILENCE, '网络异常，请稍后再重试'],
])('an SMS that was not sent can be asked for again: %o', async (reason, text) => {
  const { enter } = startEntrance({ [SEND]: () => Promise.reject(reason) });
  const { getSmsCode, isWaiting } = enter(() => useSmsCode(() => '13800000001'));
  getSmsCode();
  await vi.advanceTimersByTimeAsync(150);
  expect(document.body.textContent).toContain(text);
  // A failure leaves no countdown behind, so nobody waits a minute for an SMS that never came.
  expect(isWaiting.value).toBe(false);
});

test('who wants a password without a phone links it, verifies it and then sets the password', async () => {
  const guest = { ...TEACHER, phone_number: '', is_bind_phone: 0, is_set_password: 0 } as const;
  // This login request fails throughout, so the steps below have to work without a fresh account
  // from the server.
  const answers: Answers = { 'wechat.training_login': () => Promise.reject(SILENCE) };
  const { enter, store, shell, asked } = startEntrance(answers);
  store.changeUserInfo(guest);
  // 2 stands for a binding on the way to a password; it is what makes verifyPhoneState true
  // further down.
  store.changeBindPhoneState(2);

  const onBound = vi.fn();
  const binding = enter(() => useBindPhone(onBound));
  Object.assign(binding.values, { phoneNumber: '13800000009', smsCode: '123456' });
  await binding.ok();
  expect(onBound).toHaveBeenCalledOnce();
  expect(store).toMatchObject({ bindPhoneState: 0, verifyPhoneState: true, setPasswordState: false });

  const verifying = enter(useVerifyPhone);
  // One digit short: the message appears and no request goes out, as the single entry asked for
  // below confirms.
  verifying.smsCode.value = '12345';
  await verifying.ok();
  expect(verifying.errMsg.value).toBe('请输入正确验证码');
  verifying.smsCode.value = '123456';
  await verifying.ok();
  // The guest began with an empty phone number, so this one comes from the binding above.
  expect(asked('check_phone_sms_code')).toMatchObject([{ phone: '13800000009' }]);
  expect(store).toMatchObject({ verifyPhoneState: false, setPasswordState: true });

  const setting = enter(useSetPassword);
  Object.assign(setting.values, { pass: 'demo1234', checkPass: 'demo1234' });
  await setting.submitForm();
  // Only the password is typed into this form; the SMS code is carried over from the verifying
  // step, and has left the settings once the password is set.
  expect(asked('set_password')).toMatchObject([
    { password: 'demo1234', confirem_password: 'demo1234', phone_code: '123456', phone: '13800000009' },
  ]);
  expect(store).toMatchObject({ setPasswordState: false, userInfo: { is_set_password: 1 } });
  expect(shell.settings).not.toHaveProperty('changePasswordCode');
});

/**
 * Answers with undefined after a second of the fake clock, which leaves time to close the dialog
 * while the request is under way.
 */
const late = async () => void (await new Promise((done) => setTimeout(done, 1000)));

test('a phone that is linked after its dialog was closed counts, and no dialog opens or closes by it', async () => {
  const { enter, store } = startEntrance({ bind_phone_number: late });
  store.changeBindPhoneState(2);
  const onBound = vi.fn();
  const binding = enter(() => useBindPhone(onBound));
  binding.values.phoneNumber = '13800000009';
  // Not awaited, because the answer comes only when the clock is moved below.
  void binding.ok();
  binding.leave();
  // Another opening while the request is pending: a late cancel would turn this 1 into 0, and the
  // 2 from before would open the verifying dialog.
  store.changeBindPhoneState(1);
  await vi.advanceTimersByTimeAsync(1100);
  expect(onBound).toHaveBeenCalledOnce();
  expect(store).toMatchObject({ bindPhoneState: 1, verifyPhoneState: false });
});

test('a phone that is verified, a password that is set after the dialog was closed move no other dialog', async () => {
  const answers = { check_phone_sms_code: late, set_password: late };
  const { enter, store } = startEntrance(answers, { changePasswordCode: '1' });
  store.changeUserInfo(TEACHER);
  store.changeVerifyPhoneState(true);
  const verifying = enter(useVerifyPhone);
  verifying.smsCode.value = '123456';
  void verifying.ok();
  verifying.leave();
  await vi.advanceTimersByTimeAsync(1100);
  // Both values are as they were before the answer, although the code was accepted.
  expect(store).toMatchObject({ verifyPhoneState: true, setPasswordState: false });

  store.changeSetPasswordState(true);
  const setting = enter(useSetPassword);
  Object.assign(setting.values, { pass: 'demo1234', checkPass: 'demo1234' });
  void setting.submitForm();
  setting.leave();
  await vi.advanceTimersByTimeAsync(1100);
  // Still true, since the late success must not close a dialog that may have been opened anew.
  expect(store.setPasswordState).toBe(true);
});

test('lists load again when the linked account is known', async () => {
  // Read at each login, so changing it later changes the next answer.
  let unionid = 'with-phone';
  const answers = { 'wechat.training_login': () => ({ ...TEACHER, unionid }) };
  const { enter, services, shell } = startEntrance(answers);
  const asking: unknown[] = [];
  // Notes the account known at the moment of the call; a refresh that ran before the account was
  // updated would record the earlier one.
  const refresh = () => asking.push(shell.settings.unionId);

  await enter(() => useBindPhone(refresh)).ok();
  unionid = 'with-wechat';
  enter(() => useBindWechat(refresh));
  // Stands in for the scan by sending the event that the composable listens to.
  services.user.emit('bindWechat-callback', true);
  await vi.advanceTimersByTimeAsync(100);
  expect(asking).toEqual(['with-phone', 'with-wechat']);
});

// The checks have an order: 'abc' lacks a digit as well, yet its length is reported first.
// 'Lin@2024' has a fitting length, letters and digits, and fails for the @ alone.
test.each([
  ['abc', 'abc', '密码长度为6-16位'],
  ['abcdef', 'abcdef', '密码必须包含数字和字母'],
  ['abcde1', 'abcde2', '两次输入密码不一致！'],
  ['Lin@2024', 'Lin@2024', '密码只能包含字母、数字、下划线和点'],
])('%s and %s make no password', async (pass, checkPass, message) => {
  const { enter, asked } = startEntrance({}, { changePasswordCode: '123456' });
  const { values, errors, submitForm } = enter(useSetPassword);
  Object.assign(values, { pass, checkPass });
  await submitForm();
  expect(errors.checkPass).toBe(message);
  // Rejected passwords stay in the form and never reach the server.
  expect(asked('set_password')).toEqual([]);
});
