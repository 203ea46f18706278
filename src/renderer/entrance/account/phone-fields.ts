import { t } from '@foundation/language';
import { matches, required } from '@foundation/ui';

/** Fields of phone numbers, codes and passwords, the same in every form. */
export const NATION_CODE = '86';
export const PHONE_LENGTH = 11;
export const SMS_CODE_LENGTH = 6;
export const PASSWORD_LENGTH = 16;

/** Any number that can log in. */
export const LOGIN_PHONE = /^1\d{10}$/;
/** Numbers that can be bound to an account. */
export const MOBILE_PHONE = /^1[3-9]\d{9}$/;

export const onlyDigits = (text: string): string => text.replace(/\D/g, '');
/**
 * A copied number often has its country before it, which the form shows by itself: "+86 …", "(0086)…", or 86 alone,
 * which counts only before a whole number.
 */
export const onlyPhoneDigits = (text: string): string =>
  onlyDigits(text.replace(/^\s*(\+|00)86/, '')).replace(/^(00)?86(?=1\d{10})/, '');
export const withoutChinese = (text: string): string => text.replace(/[\u4e00-\u9fa5]/g, '');

export const phoneRules = (pattern: RegExp) => [matches(pattern, t('enterValidPnNm'))];
export const smsCodeRules = () => [required(t('enterValidSMSCode'))];
