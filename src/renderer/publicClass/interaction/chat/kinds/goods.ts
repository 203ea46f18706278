/*
 * Turns the price fields of goods into texts ready to show; amounts are in hundredths of a yuan,
 * so 1990 becomes "￥19.9".
 */
import { t, type TextKey } from '@foundation/language';
import { numberIn, type Fields } from '../chat-row';

const ACTIVITIES: Readonly<Record<number, TextKey>> = {
  3: 'l_limitDiscount',
  4: 'l_friendHelp',
  6: 'l_grouping',
  8: 'l_secondSale',
};

const yuan = (fen: number) => `￥${fen / 100}`;

/** The price of goods. `before` is struck out; `activity` names the reason for a lower one. */
export function priceOf(goods: Fields): { now: string; before: string; activity: string } {
  const price = numberIn(goods, 'price');
  const line = numberIn(goods, 'line_price');
  const activity = ACTIVITIES[numberIn(goods, 'activity_type')];
  // An activity type outside the table gives an empty name, but the activity price below still
  // applies.
  const name = activity ? t(activity) : '';
  if (numberIn(goods, 'is_activity')) {
    // Without a line price the regular price is struck out, so an activity has a price to compare
    // with.
    return { now: yuan(numberIn(goods, 'activity_price')), before: yuan(line || price), activity: name };
  }
  return { now: price ? yuan(price) : t('l_free'), before: line ? yuan(line) : '', activity: name };
}
