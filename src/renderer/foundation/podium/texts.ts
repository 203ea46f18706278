/*
 * Gives the podium's messages in the window's language; the type of `podiumText` admits just the
 * keys of `TEXTS`.
 */
import { translator } from '../language';

const TEXTS = {
  notBeforeClass: {
    zh: '课前30分钟之前，不能操作上/下台',
    en: 'The stage is closed until 30 minutes before the class',
  },
  sendingFailed: { zh: '上下台操作失败', en: 'Failed to change the stage' },
};

export const podiumText = (key: keyof typeof TEXTS): string => TEXTS[key][translator.locale];
