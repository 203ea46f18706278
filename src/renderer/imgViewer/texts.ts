/*
 * Holds the image viewer's labels in Chinese and English under shared keys.
 */
import { ownTexts } from '@foundation/language';

export const viewerText = ownTexts({
  title: { zh: '图片预览', en: 'Image Preview' },
  enlarge: { zh: '放大', en: 'Enlarge' },
  narrow: { zh: '缩小', en: 'Narrow' },
  rotate: { zh: '旋转', en: 'Rotation' },
});
