import { ownTexts } from '@foundation/language';

export const offersText = ownTexts({
  title: { zh: '发送到讨论区', en: 'Send to the chat' },
});
