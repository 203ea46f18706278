/*
 * Supplies the Chinese and English wording for the views of courseware pages and whiteboards,
 * looked up by key through `pagesText`.
 */
import { ownTexts } from '@foundation/language';

export const pagesText = ownTexts({
  pages: { zh: '课件页', en: 'Pages' },
  closeCourseware: { zh: '关闭课件', en: 'Close this file' },
  deleteWhiteboard: { zh: '删除画板', en: 'Delete this whiteboard' },
  previous: { zh: '上一步', en: 'Back' },
  noPages: { zh: '该课件没有可预览的页面', en: 'This file has no pages to show' },
  pageFailed: { zh: '图片加载失败', en: 'No picture' },
  closeHint: { zh: '不再提示此页', en: 'Hide the hint' },
});
