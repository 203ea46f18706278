/*
 * Holds the discussion's wording, each text in Chinese and English under one key. The parts in
 * braces, `{name}` and `{who}`, stand for values that vary, so both languages of a text must keep
 * the same ones. The 20 in `tooManyPictures` is plain text in both languages and follows no
 * constant.
 */
import { ownTexts } from '@foundation/language';

export const discussionText = ownTexts({
  title: { zh: '班课讨论区', en: 'Class discussion' },
  toTop: { zh: '回到顶部', en: 'To the top' },
  toEnd: { zh: '回到底部', en: 'To the end' },
  mentioned: { zh: '有人@我', en: 'You were mentioned' },
  moreCaptures: { zh: '更多截图方式', en: 'More ways to take a screenshot' },
  tooManyPictures: { zh: '你最多只能选择20张图片', en: 'You can send up to 20 pictures at once' },
  unreadable: { zh: '图片加载失败，请重新选择', en: 'The picture could not be loaded. Please choose again.' },
  youAreMuted: { zh: '您已被禁言', en: 'You are muted' },
  allAreMuted: { zh: '已开启全体禁言', en: 'The chat is closed for now' },
  youWereMuted: { zh: '您已被禁言', en: 'You were muted' },
  youMayChat: { zh: '您已解除禁言', en: 'You may chat again' },
  memberMuted: { zh: '“{name}”已被禁言', en: '“{name}” was muted' },
  memberMayChat: { zh: '“{name}”已解除禁言', en: '“{name}” may chat again' },
  mutedAll: { zh: '{who}开启了全体禁言', en: '{who} closed the chat' },
  unmutedAll: { zh: '{who}解除了全体禁言', en: '{who} opened the chat again' },
  openPicture: { zh: '查看图片', en: 'Open the picture' },
});
