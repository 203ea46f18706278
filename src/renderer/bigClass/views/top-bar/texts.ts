import { ownTexts } from '@foundation/language';

export const topBarText = ownTexts({
  notTold: { zh: '通知学员失败', en: 'The students could not be told' },
  close: { zh: '关闭', en: 'Close' },
  minimize: { zh: '最小化', en: 'Minimize' },
  maximize: { zh: '最大化', en: 'Maximize' },
  restore: { zh: '还原', en: 'Restore' },
  notEnded: { zh: '下课失败', en: 'The course could not be ended' },
});
