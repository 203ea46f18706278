/*
 * Holds the board's own wording in Chinese and English under one key per text, with {service} in
 * boardFailed as a gap that the caller fills with a name.
 */
import { ownTexts } from '@foundation/language';

export const boardText = ownTexts({
  tools: { zh: '绘图工具', en: 'Drawing tools' },
  fold: { zh: '收起工具', en: 'Fold the tools' },
  unfold: { zh: '展开工具', en: 'Unfold the tools' },
  pageLoads: { zh: '课件加载中…', en: 'The page is loading …' },
  pageFailed: { zh: '课件加载失败', en: 'This page could not be loaded' },
  notCleared: {
    zh: '页面已切换，未清空',
    en: 'Another page is shown by now. Nothing was cleared',
  },
  cameraPlace: { zh: '观众在此处看到你', en: 'Viewers see you here' },
  boardFailed: { zh: '{service}连接失败', en: '{service}has failed' },
});
