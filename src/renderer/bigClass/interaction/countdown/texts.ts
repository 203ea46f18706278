/*
 * Names the four digit places of the countdown in Chinese and English.
 */
import { ownTexts } from '@foundation/language';

export const countdownText = ownTexts({
  tensOfMinutes: { zh: '十分钟', en: 'Tens of minutes' },
  minutes: { zh: '分钟', en: 'Minutes' },
  tensOfSeconds: { zh: '十秒', en: 'Tens of seconds' },
  seconds: { zh: '秒', en: 'Seconds' },
});
