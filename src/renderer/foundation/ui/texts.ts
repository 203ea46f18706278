import { ownTexts } from '../language';

/** The few texts that belong to the kit itself: names of small controls, read out or shown on hover. */
export const uiText = ownTexts({
  clear: { zh: '清空', en: 'Clear' },
  showPassword: { zh: '显示密码', en: 'Show password' },
  hidePassword: { zh: '隐藏密码', en: 'Hide password' },
  previousPage: { zh: '上一页', en: 'Previous page' },
  nextPage: { zh: '下一页', en: 'Next page' },
  fivePagesBack: { zh: '向前 5 页', en: 'Back 5 pages' },
  fivePagesOn: { zh: '向后 5 页', en: 'On 5 pages' },
  goToPage: { zh: '前往页码', en: 'Go to page' },
  empty: { zh: '暂无内容', en: 'Nothing here yet' },
  play: { zh: '播放', en: 'Play' },
  pause: { zh: '暂停', en: 'Pause' },
  position: { zh: '播放进度', en: 'Position' },
  volume: { zh: '音量', en: 'Volume' },
  mute: { zh: '静音', en: 'Mute' },
  unmute: { zh: '取消静音', en: 'Unmute' },
  minimize: { zh: '最小化', en: 'Minimize' },
  maximize: { zh: '最大化', en: 'Maximize' },
  restore: { zh: '还原', en: 'Restore' },
  moreNotices: { zh: '还有其他通知', en: 'More notices follow' },
  close: { zh: '关闭', en: 'Close' },
  fullScreen: { zh: '全屏', en: 'Full screen' },
  leaveFullScreen: { zh: '退出全屏', en: 'Leave full screen' },
});
