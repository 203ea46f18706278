/*
 * Holds the Chinese and English wording for the courseware views. Callers pick an entry by its key
 * and pass the values for names in braces, so an entry needs the same placeholders in both
 * languages, spelled as the callers spell them.
 */
import { ownTexts } from '@foundation/language';

/**
 * With `fields` given as "url, pages", `incomplete` reads in English "The file lacks url, pages
 * and can’t be shown". `what` takes a noun, for which `picture` and `screenshot` have the wording.
 */
export const coursewareText = ownTexts({
  inUse: { zh: '课件读取中', en: 'Another file is still being opened' },
  incomplete: { zh: '缺少必要参数:{fields}', en: 'The file lacks {fields} and can’t be shown' },
  notShown: { zh: '课件打开失败，请重试', en: 'The file couldn’t be opened. Please try again' },
  deleteOpened: {
    zh: '该文件已在本课堂打开，删除后将从所有人的白板上消失，确定删除吗？',
    en: 'This file is open in this class. Deleting it takes it off everybody’s board. Delete it anyway?',
  },
  noBoard: { zh: '白板还没有准备好，请稍后再试', en: 'The board isn’t ready yet. Try again in a moment' },
  picture: { zh: '图片', en: 'picture' },
  screenshot: { zh: '截图', en: 'screenshot' },
  classIsOver: {
    zh: '课程已结束，无法上传{what}',
    en: 'The class is over, the {what} can’t be added',
  },
  noRight: {
    zh: '讲师未授权，无法上传{what}',
    en: 'The teacher hasn’t given you the board, the {what} can’t be added',
  },
  videoIsShown: {
    zh: '当前正在播放视频，无法上传图片',
    en: 'A video is being shown, pictures can’t be added',
  },
  pictureTooLarge: { zh: '图片大小不能超过10M', en: 'Pictures may have 10 MB at most' },
  tooManyPixels: {
    zh: '图片不能超过1亿像素，请缩小后再试',
    en: 'Pictures may have 100 megapixels at most. Please make it smaller',
  },
  previousPicture: { zh: '上一张', en: 'Previous picture' },
  nextPicture: { zh: '下一张', en: 'Next picture' },
  removePicture: { zh: '移除这张图片', en: 'Remove this picture' },
  notAdded: { zh: '图片上传失败，请重试', en: 'The picture couldn’t be added. Please try again' },
});
