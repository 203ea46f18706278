/*
 * Holds two notices about other teachers in Chinese and English.
 */
import { ownTexts } from '@foundation/language';

export const teacherText = ownTexts({
  alone: { zh: '还没有其他讲师进入直播间', en: 'No other teacher is here yet' },
  news: { zh: '有讲师进入或离开', en: 'Teachers have come or gone' },
});
