/*
 * Holds the Chinese and English wording for the question whether to share a meeting without its
 * sound, for the details of sending it from another program, and for the wait for a remote screen.
 * In both languages `tutorial` reads on from `meetingPush`.
 */
import { ownTexts } from '@foundation/language';

export const sharingText = ownTexts({
  meetingTitle: {
    zh: '无法共享“腾讯会议”的音频内容，确认共享吗？',
    en: 'The sound of Tencent Meeting can’t be shared. Share it all the same?',
  },
  meetingText: {
    zh: '由于“腾讯会议”限制，Brinvo助手无法共享“腾讯会议”的音频内容。屏幕共享后，学员听不到“腾讯会议”的声音。',
    en: 'Tencent Meeting doesn’t let Brinvo Assistant have its sound. Students will see the meeting but not hear it.',
  },
  meetingPush: {
    zh: '您可以通过第三方推流将“腾讯会议”的音视频推流到当前直播间，具体操作请查看',
    en: 'Another program can send picture and sound of the meeting to this live:',
  },
  tutorial: { zh: '使用教程', en: 'see how' },
  server: { zh: '服务器', en: 'Server' },
  streamKey: { zh: '串流密钥', en: 'Stream key' },
  notShared: { zh: '暂不共享', en: 'Don’t share' },
  shared: { zh: '确认共享', en: 'Share' },
  noRemoteScreen: {
    zh: '正在等待对方的屏幕画面',
    en: 'Waiting for the shared screen',
  },
});
