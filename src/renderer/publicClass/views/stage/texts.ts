/*
 * Holds the wording of the stage views in Chinese and English behind one lookup, viewText.
 * Placeholders such as {name} and {seconds} bear the same name in both languages, so one call with
 * the same values serves either. A renamed placeholder has to change in both languages and at its
 * callers.
 */
import { ownTexts } from '@foundation/language';

export const viewText = ownTexts({
  onlyYou: { zh: '画面仅自己可见', en: 'Only you see this' },
  ownPicture: { zh: '画面', en: 'Picture' },
  devices: { zh: '选择设备', en: 'Choose devices' },
  comeOnStage: { zh: '上台', en: 'Come on stage' },
  applies: { zh: '“{name}”正在申请连麦', en: '“{name}” asks to come on stage' },
  ignoredIn: { zh: '{seconds} 秒后自动忽略', en: 'Ignored in {seconds} s' },
  devicesNotTold: {
    zh: '摄像头或麦克风的状态未能同步，请重试',
    en: 'The others were not told of your camera and microphone. Please try again',
  },
  microphoneNotSwitched: { zh: '麦克风开关失败', en: 'The microphone could not be switched' },
  placesTaken: {
    zh: '邀请失败，已达到邀请上限',
    en: 'No more students can be invited: all places are taken',
  },
  notSent: { zh: '消息未送达，请检查网络后重试', en: 'This did not get through. Please check the network' },
  notConnected: { zh: '“{name}”未能连麦，请重试', en: '“{name}” could not be connected. Please try again' },
  invites: {
    zh: '主讲人“{name}”邀请你同屏连麦',
    en: 'Host “{name}” invites you onto the stage',
  },
});
