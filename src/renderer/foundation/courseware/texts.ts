import { ownTexts } from '../language';

export const courseFileText = ownTexts({
  unreadable: { zh: '无法读取该文件', en: 'The file cannot be read' },
  empty: { zh: '文件没有内容', en: 'The file is empty' },
  pageComes: { zh: '这一页正在转换，马上就好', en: 'This page is being converted and will be here soon' },
});
