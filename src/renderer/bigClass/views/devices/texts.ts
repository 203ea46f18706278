import { ownTexts } from '@foundation/language';

export const classDeviceText = ownTexts({
  isUnplugged: {
    zh: '{device}已断开，现在使用“{name}”',
    en: 'The {device} was unplugged. Now in use: {name}',
  },
  isGone: { zh: '{device}已断开，请重新连接', en: 'The {device} was unplugged. Please connect one' },
  denoise: { zh: '声音降噪', en: 'Noise suppression' },
  denoiseLevel: { zh: '降噪程度', en: 'Strength' },
  low: { zh: '低', en: 'Low' },
  medium: { zh: '中', en: 'Medium' },
  high: { zh: '高', en: 'High' },
  allFine: { zh: '一切就绪，可以上课了', en: 'Everything works. You are ready for class' },
  dontRemind: { zh: '不再提示', en: 'Don’t remind me again' },
});
