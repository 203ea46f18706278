/*
 * Supplies the Chinese and English wording for the dialog of announced lives, including its two
 * load failures.
 */
import { ownTexts } from '@foundation/language';

export const announcedText = ownTexts({
  back: { zh: '返回', en: 'Back' },
  notLoaded: { zh: '直播预告加载失败', en: 'The live previews could not be loaded' },
  noCode: { zh: '二维码加载失败', en: 'The code could not be loaded' },
  code: { zh: '公众号二维码', en: 'Code of the WeChat account' },
});
