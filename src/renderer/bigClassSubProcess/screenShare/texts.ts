/*
 * Keeps the texts of the bar and the picker in both languages and turns them into one lookup
 * function. Names in braces, such as {count}, are filled from its second argument.
 */
import { ownTexts } from '@foundation/language';

export const shareWindowText = ownTexts({
  statusBar: { zh: '班课屏幕分享状态栏', en: 'Screen sharing' },
  windowSelect: { zh: '班课屏幕共享窗口选择', en: 'Choose what to share' },
  delayQuestion: { zh: '是否延时下课？', en: 'Extend the class?' },
  hands: { zh: '“{name}”等{count}人举手', en: '“{name}”, {count} hands up' },
  soundOn: { zh: '已开启共享电脑音频', en: "The computer's sound is shared" },
  soundOff: { zh: '已关闭共享电脑音频', en: "The computer's sound is no longer shared" },
  noMicrophone: { zh: '无麦克风', en: 'No mic' },
  notReady: {
    zh: '发生未知错误！请关闭共享后重试。',
    en: 'Something went wrong. Please close this window and try again.',
  },
});
