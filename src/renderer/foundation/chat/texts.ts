/*
 * Holds the words that the parts of a chat share, in Chinese and English; callers name a text by
 * its key and supply `host` for `outside`.
 */
import { ownTexts } from '../language';

export const talkText = ownTexts({
  empty: { zh: '还没有消息，来说第一句吧', en: 'No messages yet. Say the first words!' },
  resend: { zh: '重新发送', en: 'Send again' },
  outside: { zh: '点击查看来自 {host} 的内容', en: 'Show what is at {host}' },
  notShown: { zh: '不支持显示此类图片', en: 'Pictures of this kind are not shown' },
  showAll: { zh: '展开', en: 'Show all' },
  picture: { zh: '[图片]', en: '[Picture]' },
  noText: { zh: '发来图片或其他内容', en: 'sent a picture or something else' },
});
