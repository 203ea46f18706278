import { ownTexts } from '@foundation/language';

const text = ownTexts({
  inClass: {
    zh: '连接已断开，其他人看不到也听不到您，正在重新连接…',
    en: 'Connection lost: nobody can see or hear you. Reconnecting…',
  },
  outOfClass: { zh: '连接已断开，正在重新连接…', en: 'Connection lost. Reconnecting…' },
});

/** What the own user reads until the room is back, in its window and in the bar of a share. */
export const cutOffText = (isInClass: boolean): string => text(isInClass ? 'inClass' : 'outOfClass');
