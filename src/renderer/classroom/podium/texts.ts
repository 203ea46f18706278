/*
 * Gives the podium's messages, in Chinese and English, for refused or failed stage changes.
 */
import { ownTexts } from '@foundation/language';

export const podiumText = ownTexts({
  notBeforeClass: {
    zh: '课前30分钟之前，不能操作上/下台',
    en: 'The stage is closed until 30 minutes before the class',
  },
  sendingFailed: { zh: '上下台操作失败', en: 'Failed to change the stage' },
});
