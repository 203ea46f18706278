/*
 * Holds the one message, in Chinese and English, that says the devices work.
 */
import { ownTexts } from '@foundation/language';

export const liveDeviceText = ownTexts({
  allFine: { zh: '一切就绪，可以开播了', en: 'Everything works. You are ready to go live' },
});
