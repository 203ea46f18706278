/*
 * Supplies the Chinese and English wording of the effects dialog; {number} in the background's
 * label is a placeholder to be filled in.
 */
import { ownTexts } from '@foundation/language';

export const effectsText = ownTexts({
  onAir: {
    zh: '正在直播，观众会立即看到这里的调整',
    en: 'You are on air: viewers see every change at once',
  },
  strength: { zh: '强度', en: 'Strength' },
  removeBackground: { zh: '删除背景', en: 'Delete this background' },
  notRemoved: { zh: '背景删除失败，请重试', en: 'The background could not be deleted. Please try again' },
  background: { zh: '背景{number}', en: 'Background {number}' },
});
