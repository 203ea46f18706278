/*
 * Checks the phone number and the code of a phone login, where a failed check throws a refusal and
 * a passed one returns nothing.
 */
import type { CloudRequest } from '../../contract';
import { DEMO_SMS_CODE } from '../../demo-accounts';
import { badFields, plainRefusal } from '../support/refusals';

/**
 * A 1 and exactly ten more digits: 13800000001 passes, +8613800000001 doesn't.
 */
const PHONE = /^1\d{10}$/;

export function checkPhoneNumber(request: CloudRequest): void {
  if (!PHONE.test(request.text('phone')))
    throw plainRefusal('请输入正确的手机号', 'Enter a valid phone number');
}

/** No SMS is sent: the code is fixed and printed at start. */
export function sendPhoneCode(request: CloudRequest): object {
  checkPhoneNumber(request);
  return {};
}

export function checkPhoneCode(request: CloudRequest): void {
  if (request.text('phone_code') !== DEMO_SMS_CODE) {
    throw badFields('验证码错误，请重新输入', 'Wrong verification code');
  }
}
