/*
 * Messages in Chinese and English for a missing whiteboard file, a closed courseware and a live
 * not taken over.
 */
import { ownTexts } from '@foundation/language';

export const pictureText = ownTexts({
  noFile: {
    zh: '白板上还没有该课件，请稍后再试',
    en: 'The whiteboard doesn’t have this file yet. Please try again later',
  },
  closed: { zh: '该课件已关闭', en: 'This courseware has been closed' },
  notTaken: {
    zh: '抢麦请求失败，请稍后再试',
    en: 'The live could not be taken over. Please try again later',
  },
});
