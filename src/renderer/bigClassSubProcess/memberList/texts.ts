/*
 * Holds the member list's wording in Chinese and English, from the buttons and messages to the
 * tips of the controls. The tips' keys are put together in the row controls from a control's name
 * and `On` or `Off`, so a new control needs both. The ending tells the present state and the text
 * what a press does: `podiumOn` reads "Off stage".
 */
import { ownTexts } from '@foundation/language';

export const memberText = ownTexts({
  exportMembers: { zh: '导出成员', en: 'Export' },
  refreshFailed: { zh: '刷新失败，请稍后再试', en: 'The list could not be refreshed. Please try later' },
  editNickname: { zh: '修改昵称', en: 'Change your nickname' },
  offline: { zh: '已离线', en: 'Offline' },
  handIsUp: { zh: '举手中', en: 'Hand is up' },
  nobody: { zh: '还没有成员进入教室', en: 'Nobody is in the classroom yet' },
  lessOften: { zh: '缩短时间', en: 'Less time' },
  inTurn: { zh: '学员轮流上台，每人一段时间', en: 'Students are on stage in turn, for a while each' },
  secondsPerTurn: { zh: '每次上台的秒数', en: 'Seconds per turn' },
  moreOften: { zh: '延长时间', en: 'More time' },

  isOffPodium: { zh: '上台后可用', en: 'Only on stage' },
  podiumOn: { zh: '下台', en: 'Off stage' },
  podiumOff: { zh: '邀请上台', en: 'Invite to stage' },
  boardOn: { zh: '取消画板授权', en: 'Withdraw the brush' },
  boardOff: { zh: '授权画板', en: 'Authorize the brush' },
  microphoneOn: { zh: '关闭麦克风', en: 'Turn the microphone off' },
  microphoneOff: { zh: '打开麦克风', en: 'Turn the microphone on' },
  cameraOn: { zh: '关闭摄像头', en: 'Turn the camera off' },
  cameraOff: { zh: '打开摄像头', en: 'Turn the camera on' },
  chatOn: { zh: '禁言', en: 'Mute in the chat' },
  chatOff: { zh: '解除禁言', en: 'Unmute in the chat' },
});
