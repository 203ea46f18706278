/*
 * Holds the Chinese and English texts for unplugged devices and a passed device test, with
 * {device} and {name} as placeholders.
 */
import { ownTexts } from '@foundation/language';

export const classDeviceText = ownTexts({
  isUnplugged: {
    zh: '{device}已断开，现在使用“{name}”',
    en: 'The {device} was unplugged. Now in use: {name}',
  },
  isGone: { zh: '{device}已断开，请重新连接', en: 'The {device} was unplugged. Please connect one' },
  allFine: { zh: '一切就绪，可以上课了', en: 'Everything works. You are ready for class' },
});
