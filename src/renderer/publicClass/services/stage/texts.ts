/*
 * Holds the notice, in Chinese and English, for a lost place.
 */
import { ownTexts } from '@foundation/language';

export const stageText = ownTexts({
  placeLost: {
    zh: '网络中断期间，你已离开连麦',
    en: 'While the network was down you left the stage',
  },
});
