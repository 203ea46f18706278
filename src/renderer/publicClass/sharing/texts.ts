import { ownTexts } from '@foundation/language';

export const sharingText = ownTexts({
  notShown: {
    zh: '共享失败，观众看到的画面没有变化，请重试',
    en: 'The viewers still see the picture as it was. Please try again',
  },
  noRemoteScreen: {
    zh: '正在等待对方的屏幕画面',
    en: 'Waiting for the shared screen',
  },
});
