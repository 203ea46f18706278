import { ownTexts } from '@foundation/language';

export const topBarText = ownTexts({
  notTold: { zh: '通知学员失败', en: 'The students could not be told' },
  notEnded: { zh: '下课失败', en: 'The course could not be ended' },
});
