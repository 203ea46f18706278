import { ownTexts } from '@foundation/language';

export const sharingText = ownTexts({
  takeOverFailed: {
    zh: '抢麦请求失败，请稍后再试',
    en: 'You could not take over. Please try again later',
  },
  noRemoteScreen: {
    zh: '正在等待对方的屏幕画面',
    en: 'Waiting for the shared screen',
  },
});
