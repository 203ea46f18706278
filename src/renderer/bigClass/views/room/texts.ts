/*
 * Holds the room's own wording in Chinese and English and hands it out through one function, which
 * callers ask by key, as in `roomText('boardIsFull')`.
 */
import { ownTexts } from '@foundation/language';

/**
 * The 6 in `mostOnBoard` and `limitReached` is written out, while the moves compare with
 * `MOST_ON_BOARD`; if that constant changes, these texts must follow. The two read the same in
 * English but differ in Chinese, so they can't simply be merged.
 */
export const roomText = ownTexts({
  backToLessons: { zh: '返回课程列表', en: 'Back to the lessons' },
  assistantLeft: { zh: '助教离开教室', en: 'TA left the classroom' },
  boardIsFull: { zh: '拖拽失败，人数已满', en: 'The board has no room for another video' },
  mostOnBoard: { zh: '最多同时放大6人至白板', en: 'The board takes 6 videos at most' },
  limitReached: { zh: '已达到上限', en: 'The board takes 6 videos at most' },
  notWhileSharing: {
    zh: '正在使用屏幕共享，无法放大视频至白板',
    en: 'Videos can’t go onto the board while a screen is shared',
  },
  studentIsOffline: { zh: '学员已离线无法放大', en: 'The student is offline' },
  coursewareTimedOut: {
    zh: '课件加载超时，请重试',
    en: 'The courseware took too long to load. Please try again',
  },
  reload: { zh: '重新加载', en: 'Load again' },
  boardTimedOut: {
    zh: '白板加载超时，请检查网络后刷新重试',
    en: 'The whiteboard took too long to load. Check the network and refresh',
  },
  offPodium: { zh: '下台', en: 'Off stage' },
  takeBrush: { zh: '取消画板授权', en: 'Withdraw the brush' },
  giveBrush: { zh: '授权画板', en: 'Authorize the brush' },
  enlarge: { zh: '放大至白板', en: 'Enlarge onto the board' },
  backToStrip: { zh: '退出放大', en: 'Back to the strip' },
  addReward: { zh: '奖励', en: 'Give a reward' },
  reduceReward: { zh: '减少奖励', en: 'Take a reward away' },
  isFrozen: { zh: '画面已停止更新', en: 'The picture stands still' },
  handIsUp: { zh: '举手中', en: 'Hand is up' },
});
