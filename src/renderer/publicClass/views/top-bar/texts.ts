/*
 * Holds the texts of the top bar in both languages; a word in braces, such as the level, is filled
 * in by the caller and must be spelled alike in both.
 */
import { ownTexts } from '@foundation/language';

export const topBarText = ownTexts({
  code: { zh: '二维码', en: 'QR code' },
  scan: { zh: '扫码进入直播间', en: 'Scan to watch the live' },
  communityFailed: { zh: '圈子链接加载失败，请重试', en: 'The link to the space could not be loaded' },
  definitionFailed: { zh: '清晰度切换失败', en: 'The definition could not be changed' },
  definitionLater: {
    zh: '清晰度“{level}”将在你开播后生效',
    en: 'The definition “{level}” is used once you are live',
  },
  definition: { zh: '画面清晰度', en: 'Picture quality' },
});
