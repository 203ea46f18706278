/*
 * Holds the chat's notices in Chinese and English, looked up by key, as in
 * `chatText('noHistory')`.
 */
import { ownTexts } from '@foundation/language';

export const chatText = ownTexts({
  muteFailed: { zh: '请求失败', en: 'The request failed' },
  mutedAll: { zh: '全体禁言成功', en: 'Everybody was muted' },
  unmutedAll: { zh: '解除全体禁言成功', en: 'Everybody may chat again' },
  noHistory: {
    zh: '获取历史消息失败, 请稍后重试!',
    en: 'The history could not be loaded. Please try again later.',
  },
});
