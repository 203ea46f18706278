/*
 * Holds the bilingual failure messages for presenting and builds the question that is asked before
 * another teacher's live or preview is ended.
 */
import { ownTexts, t } from '@foundation/language';
import { usePublicClassStore, useRoomModule } from '../../store';

export const boardServiceText = ownTexts({
  noFile: {
    zh: '白板上还没有该课件，请稍后再试',
    en: 'The whiteboard doesn’t have this file yet. Please try again later',
  },
  notTaken: {
    zh: '抢麦请求失败，请稍后再试',
    en: 'The live could not be taken over. Please try again later',
  },
});

/** What a teacher is asked before the live or the preview of another one ends. */
export function takeOverQuestion(): string {
  const role = t(usePublicClassStore().isDaviv ? 'l_justHost' : 'tutor');
  // Picks the wording of both halves, so busy and ended agree on whether a live or a preview is
  // meant.
  const isLive = useRoomModule().streamPushing;
  const busy = role + t(isLive ? 'l_living' : 'l_previewing');
  const ended = role + t(isLive ? 'l_islive' : 'l_isPreview');
  return t('l_hasOther') + busy + t('l_currentHasTeachers') + t('l_else') + ended;
}
