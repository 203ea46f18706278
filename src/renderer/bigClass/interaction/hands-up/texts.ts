/*
 * Holds the Chinese and English texts for raised hands; {name} and {count} are filled in by the
 * caller, so both languages of a text need the same placeholders.
 */
import { ownTexts } from '@foundation/language';

export const handsText = ownTexts({
  raise: { zh: '举手', en: 'Raise hand' },
  waiting: { zh: '举手中，请稍后再试', en: 'Your hand is up. Please wait a moment.' },
  failed: { zh: '举手失败，请重试', en: 'Your hand could not be raised. Please try again.' },
  isOffline: { zh: '该学员已离线', en: 'The student is offline' },
  raised: { zh: '{name}举手了', en: '{name} has raised a hand' },
  all: { zh: '{count}人举手', en: '{count} hands up' },
  /** Behind the first names. */
  several: { zh: '等{count}人举手', en: '{count} hands up' },
});
