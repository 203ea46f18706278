/*
 * Holds the Chinese and English wording for the interaction tools, by key; `signInFailed` ends in
 * punctuation because the reason for the failure is appended directly to it.
 */
import { ownTexts } from '@foundation/language';

export const interactionText = ownTexts({
  notTold: { zh: '网络错误,请稍后重试!', en: 'The class could not be told. Please try again.' },
  hasLeft: { zh: '学员离开直播间', en: 'The student has left the classroom' },
  winnerHasLeft: { zh: '学员已离开直播间', en: 'The student has already left the classroom' },
  signedIn: { zh: '签到完成', en: 'You are signed in' },
  signInFailed: { zh: '签到失败,', en: 'You could not sign in: ' },
  ontoPodium: { zh: '上台', en: 'On stage' },
  offPodium: { zh: '下台', en: 'Off stage' },
  member: { zh: '用户', en: 'Member' },
});
