/*
 * Wording for the end of a live in both languages. countText fills {count}, in Chinese with a
 * number of ten thousands.
 */
import { ownTexts } from '@foundation/language';

export const settingsText = ownTexts({
  isOver: { zh: '直播结束', en: 'The live has ended' },
  lasted: { zh: '直播时长', en: 'Duration' },
  views: { zh: '累计观看', en: 'Views' },
  comments: { zh: '累计评论', en: 'Comments' },
  tenThousandViews: { zh: '{count}万人次', en: '{count}' },
  tenThousandComments: { zh: '{count}万条', en: '{count}' },
  backToLives: { zh: '返回直播列表', en: 'Back to the lives' },
});
