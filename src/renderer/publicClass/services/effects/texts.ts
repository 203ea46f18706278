/*
 * Holds the notice, in Chinese and English, that background and beauty have failed.
 */
import { ownTexts } from '@foundation/language';

export const effectsServiceText = ownTexts({
  lost: {
    zh: '虚拟背景和美颜已停止工作，观众看到的是摄像头原画面',
    en: 'Background and beauty have stopped working. Viewers see the plain camera picture',
  },
});
