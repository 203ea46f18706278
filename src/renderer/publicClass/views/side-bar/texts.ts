import { ownTexts } from '@foundation/language';

export const sideBarText = ownTexts({
  notSwitched: {
    zh: '切换失败，观众看到的画面没有变化，请重试',
    en: 'The viewers still see the picture as it was. Please try again',
  },
  screenPermission: {
    zh: '未开启该权限将无法正常使用“屏幕共享”功能。请打开“系统偏好设置>安全性与隐私>隐私>屏幕录制”，勾选“Brinvo助手”，授权该功能。',
    en: 'Without this permission your screen can’t be shared. Open “System Preferences > Security & Privacy > Privacy > Screen Recording” and tick “Brinvo Assistant”.',
  },
});
