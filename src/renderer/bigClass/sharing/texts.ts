/*
 * Holds the wording of screen sharing in Chinese and English, one entry per occasion. The {name}
 * placeholder in otherGoesFirst stands in both languages, so a new translation has to keep it;
 * areTalking starts with a space because it continues other text.
 */
import { ownTexts } from '@foundation/language';

export const sharingText = ownTexts({
  offline: { zh: '网络已断开，请检查网络状态！', en: 'You are offline. Please check the network.' },
  tryLater: { zh: '网络异常，请稍后再试！', en: 'Network error. Please try again later.' },
  otherGoesFirst: {
    zh: '{name}同时发起了屏幕共享，以对方的为准',
    en: '{name} began to share at the same moment: that one goes on',
  },
  isTalking: { zh: '正在说话', en: 'is talking' },
  areTalking: { zh: ' 等人正在说话', en: ' are talking' },
  hideVideos: { zh: '隐藏视频区', en: 'Hide videos' },
  unfold: { zh: '展开', en: 'Unfold' },
  remove: { zh: '移除', en: 'Remove' },
  youEnded: { zh: '你已结束屏幕共享', en: 'You have ended screen sharing' },
  youRefused: { zh: '你未同意屏幕共享', en: 'You did not agree to share your screen' },
  canHelp: {
    zh: '可操作学员电脑，按 F6 回到教室',
    en: 'You can work this computer. F6 leads back to the class',
  },
});
