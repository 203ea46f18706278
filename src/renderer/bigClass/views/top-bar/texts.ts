/*
 * Holds the top bar's own texts in Chinese and English, under keys that say when they are needed:
 * topBarText('noReply') is the warning after a request to the teacher's client has run out of
 * time.
 */
import { ownTexts } from '@foundation/language';

export const topBarText = ownTexts({
  notTold: { zh: '通知学员失败', en: 'The students could not be told' },
  noReply: {
    zh: '讲师端没有响应，请重试',
    en: "The teacher's client does not answer. Please try again",
  },
  findingOut: { zh: '服务器没有响应，正在确认…', en: 'No answer from the server. Checking again…' },
  prolongLate: {
    zh: '课程已超时，是否需要延时？',
    en: 'The course has run past its end. Extend the course time?',
  },
  lastExtension: { zh: '将课程延长30分钟', en: 'Extends the class by 30 minutes' },
  recordingWaits: {
    zh: '服务器空间已满，课程录制暂存在本机，请勿退出客户端',
    en: 'The server is full. Keep the client open, or the recording is lost',
  },
  notEnded: { zh: '下课失败', en: 'The course could not be ended' },
});
