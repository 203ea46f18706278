import { ownTexts } from '@foundation/language';

export const runText = ownTexts({
  takeOverFailed: {
    zh: '上播失败，请稍后再试',
    en: 'The live could not be taken over. Please try again later',
  },
});
