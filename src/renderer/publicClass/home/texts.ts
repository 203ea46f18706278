import { ownTexts } from '@foundation/language';

export const homeText = ownTexts({
  endFailed: {
    zh: '结束直播失败，直播将先暂停',
    en: 'The live could not be ended. It is paused instead',
  },
});
