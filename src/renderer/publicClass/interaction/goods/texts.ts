/*
 * Holds the wording for showing an offer and sending it.
 */
import { ownTexts } from '@foundation/language';

export const offersText = ownTexts({
  display: { zh: '展示给观众', en: 'Show to viewers' },
  title: { zh: '发送到讨论区', en: 'Send to the chat' },
});
