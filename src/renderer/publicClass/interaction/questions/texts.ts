/*
 * Supplies the question list's texts in Chinese and English, keyed by use.
 */
import { ownTexts } from '@foundation/language';

export const questionText = ownTexts({
  empty: { zh: '还没有提问', en: 'No questions yet' },
  more: { zh: '查看更多', en: 'More' },
});
