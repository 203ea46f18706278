/*
 * Holds the screenshot window's wording in Chinese and English, looked up by key through
 * `captureText`.
 */
import { ownTexts } from '@foundation/language';

export const captureText = ownTexts({
  title: { zh: '截屏', en: 'Screenshot' },
  timeout: {
    zh: '截屏超时，请检查网络或者关闭其他应用',
    en: 'The screenshot took too long. Check the network or close other apps',
  },
  failed: { zh: '截屏失败', en: 'The screenshot failed' },
});
