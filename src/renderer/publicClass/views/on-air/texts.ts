/*
 * Supplies the wording of the on-air views in Chinese and English, looked up by key through
 * `onAirText`. The live button takes its failure and warning messages from here, and the live
 * state its status line. Words in braces are filled from the values passed with the key, so both
 * languages of an entry must keep the same placeholder names: `untilStartDays` needs `days` and
 * `time`.
 */
import { ownTexts } from '@foundation/language';

export const onAirText = ownTexts({
  noDevice: {
    zh: '开播失败，请检查摄像头或麦克风设备运作正常。',
    en: 'The live can’t start: please check that camera or microphone work.',
  },
  hasEnded: {
    zh: '该直播已被结束，请恢复直播后，重新进入直播间',
    en: 'This live has been ended. Restore it, then enter the room again',
  },
  takeOverUntold: {
    zh: '你已开始直播，但未能通知原讲师',
    en: 'You are live now, but the former presenter could not be told',
  },
  notOut: {
    zh: '观众暂时收不到直播，请检查网络后重试',
    en: 'Viewers don’t get the live yet. Please check the network and try again',
  },
  onAir: { zh: '直播中', en: 'Live' },
  offAir: { zh: '未在直播', en: 'Not live' },
  connecting: { zh: '正在接通观众…', en: 'Reaching the viewers…' },
  presents: { zh: '“{name}”正在直播', en: '“{name}” is live' },
  untilStart: { zh: '距开播 {time}', en: 'Starts in {time}' },
  untilStartDays: { zh: '距开播 {days} 天 {time}', en: 'Starts in {days} d {time}' },
  watching: { zh: '{count} 人次', en: 'Views: {count}' },
  likes: { zh: '{count} 赞', en: 'Likes: {count}' },
  heat: { zh: '热度 {count}', en: 'Heat {count}' },
});
