/*
 * Holds the side bar's own wording in Chinese and English behind one lookup, sideBarText, which
 * takes an entry's key. An entry with a placeholder gets its value from a second argument:
 * retweetFailed called with { name: 'A' } names that transmission in the notice.
 */
import { ownTexts } from '@foundation/language';

export const sideBarText = ownTexts({
  viewersWait: {
    zh: '服务器响应较慢，学员看到的画面还没有切换',
    en: 'The server is slow: viewers still see the picture as it was',
  },
  new: { zh: '新', en: 'New' },
  off: { zh: '未开启', en: 'Off' },
  retweet: { zh: '视频号推流', en: 'WeChat Channels' },
  retweetGuide: {
    zh: '直播可同步到微信视频号，在左侧设置',
    en: 'This live can go to WeChat Channels, too',
  },
  retweetReady: {
    zh: '本场直播已就绪，请前往视频号确认开播',
    en: 'The live is ready. Please confirm its start on WeChat Channels',
  },
  retweetConfirm: {
    zh: '你需要前往微信视频号助手，点击【开始直播】',
    en: 'Open the assistant of WeChat Channels and press “Start live” there',
  },
  retweetSettings: { zh: '前往设置', en: 'Open the assistant' },
  retweetFailed: {
    zh: '视频号转播“{name}”发生异常',
    en: 'The transmission to WeChat Channels “{name}” has a problem',
  },
});
