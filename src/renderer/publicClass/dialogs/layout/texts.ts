/*
 * Holds the wording of the layout dialog, each message in Chinese and English under one key. The
 * composables in this folder call layoutText with such a key to fill their toasts and the message
 * of a confirmation. Which language comes out is left to ownTexts, so callers pass no locale.
 */
import { ownTexts } from '@foundation/language';

/**
 * A placeholder has to stand in both languages of an entry: colour has {number} in each, and a
 * caller's value would be missing from a translation without it.
 */
export const layoutText = ownTexts({
  wrongKind: {
    zh: '仅支持 jpg、jpeg、png 格式的图片',
    en: 'Please choose a picture in JPG, JPEG or PNG format',
  },
  unreadable: { zh: '图片无法打开，请换一张', en: 'This picture can’t be opened. Please choose another one' },
  onlyBackgroundNow: {
    zh: '确认后，背景将立即更改；画面布局在你上台后生效',
    en: 'The background changes at once, the layout once you are on stage',
  },
  later: {
    zh: '已保存，画面布局将在你开播后生效',
    en: 'Saved. The layout is used once you are live',
  },
  lost: { zh: '图片已丢失，请重新添加', en: 'The picture is lost. Add another one' },
  notCut: { zh: '图片裁剪失败，请重试', en: 'The picture could not be cropped. Please try again' },
  notUploaded: { zh: '图片上传失败，请重试', en: 'The picture could not be uploaded. Please try again' },
  notSaved: {
    zh: '背景与布局保存失败，请重试',
    en: 'Background and layout could not be saved. Please try again',
  },
  colour: { zh: '颜色 {number}', en: 'Colour {number}' },
  zoom: { zh: '缩放', en: 'Zoom' },
  dragPicture: { zh: '拖动图片，选择要显示的部分', en: 'Drag the picture to choose what is shown' },
  position0: { zh: '右下角', en: 'Bottom right' },
  position1: { zh: '左下角', en: 'Bottom left' },
  position2: { zh: '左上角', en: 'Top left' },
  position3: { zh: '右上角', en: 'Top right' },
  position4: { zh: '画面左侧', en: 'Beside, at the left' },
  position5: { zh: '画面右侧', en: 'Beside, at the right' },
  fixed: {
    zh: '台上有多人时，画面布局固定如下',
    en: 'With several people on stage the layout is fixed',
  },
  cameraSize: { zh: '窗口大小', en: 'Size' },
});
