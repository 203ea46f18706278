/*
 * Holds the column's own words in Chinese and English, by key.
 */
import { ownTexts } from '@foundation/language';

export const columnText = ownTexts({
  show: { zh: '选择显示的内容', en: 'Choose what is shown' },
  materials: { zh: '本场直播的文件', en: 'Files for this live' },
  news: { zh: '有新消息', en: 'New messages' },
});
