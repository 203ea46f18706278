/*
 * Holds the chat's own wordings in Chinese and English, which callers fetch by key, as in
 * `chatText('viewer')`.
 */
import { ownTexts } from '@foundation/language';

/**
 * Names in braces, such as {count}, are filled in by name and have to be the same in both
 * languages.
 */
export const chatText = ownTexts({
  messages: { zh: '消息', en: 'Messages' },
  nobodys: { zh: '这里还没有内容', en: 'Nothing here yet' },
  start: { zh: '没有更早的消息了', en: 'This is where the chat began' },
  older: { zh: '查看更早的消息', en: 'Earlier messages' },
  toEnd: { zh: '回到最新消息', en: 'To the latest message' },
  news: { zh: '{count} 条新消息', en: '{count} new' },
  question: { zh: '问', en: 'Q' },
  viewer: { zh: '观众', en: 'Viewer' },
  notWhileRecording: { zh: '录音中不能查看大图', en: 'Pictures cannot be opened while you are recording' },
  openPicture: { zh: '查看大图', en: 'Open the picture' },
  playFailed: { zh: '播放失败，请重试', en: 'It could not be played. Please try again.' },
  winner: { zh: '中奖：{name}', en: 'Winner: {name}' },
});
