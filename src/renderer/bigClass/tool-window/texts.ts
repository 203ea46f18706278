/*
 * Gives two texts of the tool windows in Chinese and English.
 */
import { ownTexts } from '@foundation/language';

export const toolWindowText = ownTexts({
  unfold: { zh: '展开', en: 'Unfold' },
  waiting: { zh: '{tool}：等待你的回答', en: '{tool}: waiting for your answer' },
});
