import { ownTexts } from '../language';

export const courseFileText = ownTexts({
  unreadable: { zh: '无法读取该文件', en: 'The file cannot be read' },
  empty: { zh: '文件没有内容', en: 'The file is empty' },
  pageComes: { zh: '这一页正在转换，马上就好', en: 'This page is being converted and will be here soon' },
  unplayable: {
    zh: '视频画面无法播放，请转换为 H.264 编码的 mp4',
    en: 'The pictures of this video can’t be played. Convert it to an mp4 with H.264',
  },
});
