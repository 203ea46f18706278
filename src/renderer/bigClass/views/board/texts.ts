/*
 * Holds the board view's own wording in Chinese and English and turns it into one lookup function.
 * A caller names a key and no language, as `usePageTurns` does with `notTold` when a change of the
 * page mode could not be sent. Other messages of the board come from the shared `t` instead.
 */
import { ownTexts } from '@foundation/language';

/**
 * Every entry has both `zh` and `en`. The keys are what callers pass as plain strings, so a
 * renamed key has to be changed there, too.
 */
export const boardText = ownTexts({
  offline: { zh: '当前网络异常，画板无法使用', en: 'The network is down; the board can’t be used' },
  beforeClass: { zh: '上课后才能使用画板', en: 'You can draw once the class has begun' },
  offPodium: { zh: '上台后才能使用画板', en: 'You can draw when you are on stage' },
  noRight: { zh: '讲师还没有授权你使用画板', en: 'The teacher hasn’t given you the brush yet' },
  ownDrawings: { zh: '只能擦除自己的涂鸦', en: 'You can only erase your own drawings' },
  foldTools: { zh: '收起工具', en: 'Hide the tools' },
  unfoldTools: { zh: '展开工具', en: 'Show the tools' },
  drawingTools: { zh: '画板工具', en: 'Drawing tools' },
  pages: { zh: '页面', en: 'Pages' },
  showPages: { zh: '展开页面列表', en: 'Show all pages' },
  hidePages: { zh: '收起页面列表', en: 'Hide the pages' },
  previousPage: { zh: '上一页', en: 'Previous page' },
  nextPage: { zh: '下一页', en: 'Next page' },
  deleteBoard: { zh: '删除白板', en: 'Delete the whiteboard' },
  notTold: {
    zh: '设置失败，请检查网络后重试',
    en: 'That didn’t reach the class. Check the network and try again',
  },
  zoom: { zh: '缩放', en: 'Zoom' },
  audioFile: { zh: '音频文件', en: 'Audio file' },
  music: { zh: '音乐', en: 'Music' },
  musicFailed: {
    zh: '音乐加载失败，请检查网络后重新播放',
    en: 'The music couldn’t be loaded. Check the network and play it again',
  },
  closeMusic: { zh: '关闭音乐', en: 'Close the music' },
  musicIsLocked: {
    zh: '上课前只有打开音乐的老师可以控制',
    en: 'Before class only who opened the music controls it',
  },
});
