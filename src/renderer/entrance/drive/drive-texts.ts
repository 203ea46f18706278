/*
 * Keeps a small table of texts in two languages and picks one by the locale of the translator.
 */
import { translator } from '@foundation/language';

/** Texts that only the drive has and the shared tables lack. */
const TEXTS = {
  dropHere: { zh: '松开即可上传到文件盘', en: 'Drop to upload to your drive' },
  dropHint: { zh: '也可以把文件拖到这里', en: 'Or drop files here' },
  interrupted: {
    zh: '上次有文件未上传完成，请重新上传：{names}',
    en: 'Not fully uploaded last time, please upload again: {names}',
  },
  unreadable: { zh: '无法读取该文件', en: 'The file cannot be read' },
  select: { zh: '选择', en: 'Select' },
  selectAll: { zh: '全选', en: 'Select all' },
  previousPage: { zh: '上一页', en: 'Previous page' },
  nextPage: { zh: '下一页', en: 'Next page' },
};

/**
 * The locale is read at each call. Texts without {names} come back as they are, whatever is
 * passed.
 */
export const driveText = (key: keyof typeof TEXTS, names = ''): string =>
  TEXTS[key][translator.locale].replace('{names}', names);
