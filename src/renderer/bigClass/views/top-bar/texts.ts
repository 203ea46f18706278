import { ownTexts } from '@foundation/language';

export const topBarText = ownTexts({
  notTold: { zh: '通知学员失败', en: 'The students could not be told' },
  noReply: {
    zh: '讲师端没有响应，请重试',
    en: "The teacher's client does not answer. Please try again",
  },
  findingOut: { zh: '服务器没有响应，正在确认…', en: 'No answer from the server. Checking again…' },
  notEnded: { zh: '下课失败', en: 'The course could not be ended' },
});
