/*
 * Pairs a Chinese and an English wording under one key.
 */
import { ownTexts } from '../../language';

export const driveText = ownTexts({
  unreadable: { zh: '无法读取该文件', en: 'The file cannot be read' },
});
