/*
 * Wording in Chinese and English for two states of an upload.
 */
import { ownTexts } from '@foundation/language';

export const materialText = ownTexts({
  waiting: { zh: '等待上传', en: 'Waiting' },
  saving: { zh: '正在入库', en: 'Saving' },
});
