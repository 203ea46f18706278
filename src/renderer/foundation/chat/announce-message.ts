import { t } from '../language';
import { announce } from '../utilities/announce';
import { talkText } from './texts';

/** Tells screen readers what has just been said; they can't hear a list whose rows come and go. */
export const announceMessage = (name: string, text: string): void =>
  announce(`${name}${t('common.colon')}${text || talkText('noText')}`);
