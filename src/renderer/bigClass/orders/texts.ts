/*
 * Holds the notice for podium moves tried too early, in both languages.
 */
import { ownTexts } from '@foundation/language';

export const podiumText = ownTexts({
  notBeforeClass: {
    zh: '课前30分钟之前，不能操作上/下台',
    en: 'The stage is closed until 30 minutes before the class',
  },
});
