/*
 * Supplies the Chinese and English wording of the dialog that asks for camera access and of its
 * button to the system settings.
 */
import { ownTexts } from '@foundation/language';

export const guideText = ownTexts({
  cameraAccess: {
    zh: 'Brinvo助手需要访问您的摄像头权限',
    en: 'The client needs access to your camera',
  },
  cameraAccessHow: {
    zh: '为了避免本程序出现闪退的情况，请在【系统偏好设置】 - 【安全与隐私】中为Brinvo开启摄像头权限',
    en: 'Please allow it in System Settings, under Privacy & Security. Without it the client may quit',
  },
  openSettings: { zh: '前往系统偏好设置', en: 'Open System Settings' },
});
