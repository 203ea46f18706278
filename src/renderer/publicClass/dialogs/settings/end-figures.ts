import { translator } from '@foundation/language';
import { settingsText } from './texts';

const UNIT = 10_000;

/** Large numbers in the way of the language: 15000 is "1.5万人次" or "15,000". */
export function countText(count: number, unit: 'tenThousandViews' | 'tenThousandComments'): string {
  if (translator.locale === 'en') return count.toLocaleString('en');
  return count > UNIT ? settingsText(unit, { count: count / UNIT }) : String(count);
}
