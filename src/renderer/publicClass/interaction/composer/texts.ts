/*
 * Holds the composer's own words in Chinese and English. Names in braces are filled in by the
 * caller: `notSwitched` takes a `name` and a `reason`.
 */
import { ownTexts } from '@foundation/language';

export const composerText = ownTexts({
  emoji: { zh: '表情', en: 'Emoji' },
  unreadable: { zh: '图片加载失败，请重新选择', en: 'The picture could not be loaded. Please choose again.' },
  notCopied: {
    zh: '有图片无法复制，请另存后再添加',
    en: 'A picture could not be copied. Please save it and add the file.',
  },
  answering: { zh: '回答 {name}', en: 'Answer to {name}' },
  replying: { zh: '回复 {name}', en: 'Reply to {name}' },
  notSwitched: { zh: '“{name}”设置失败：{reason}', en: '“{name}” could not be switched: {reason}' },
});
