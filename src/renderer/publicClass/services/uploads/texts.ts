/*
 * Holds two messages for the teacher, each in Chinese and in English.
 */
import { ownTexts } from '@foundation/language';

export const uploadText = ownTexts({
  noBoard: {
    zh: '画板暂不可用，请稍后再试',
    en: 'The whiteboard is not available now. Please try again later',
  },
  unknownReason: { zh: '未知错误', en: 'Unknown error' },
});
