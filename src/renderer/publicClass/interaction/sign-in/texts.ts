/*
 * Words the two sign-in failures in both languages, with {reason} filled in.
 */
import { ownTexts } from '@foundation/language';

export const signInText = ownTexts({
  notEnded: { zh: '结束签到失败：{reason}', en: 'The sign-in could not be ended: {reason}' },
  notStarted: { zh: '发起签到失败：{reason}', en: 'The sign-in could not be started: {reason}' },
});
