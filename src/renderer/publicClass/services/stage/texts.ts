import { ownTexts } from '@foundation/language';

export const stageText = ownTexts({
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
  teacher: { zh: '{role}“{name}”', en: '{role} “{name}” ' },
  notConnected: { zh: '“{name}”未能连麦，请重试', en: '“{name}” could not be connected. Please try again' },
  placeLost: {
    zh: '网络中断期间，你已离开连麦',
    en: 'While the network was down you left the stage',
  },
  linkEnded: { zh: '已结束与“{name}”的连麦', en: 'The connection with “{name}” has ended' },
});
