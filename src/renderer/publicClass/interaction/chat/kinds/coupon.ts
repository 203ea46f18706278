/*
 * Turns the raw fields of a coupon into the texts of its card: the discount, the price it starts
 * from, its scope and its validity. The functions don't call each other and change nothing; each
 * reads its fields by name and takes its words from the current language. Money arrives in
 * hundredths of a yuan and is divided by 100 before it is shown. Where a function takes
 * `isMessage`, it chooses between the wording of a chat message and that of the teacher's list.
 */
import { t, translator } from '@foundation/language';
import { formatDiscount, splitDiscount } from '@foundation/utilities/text';
import { numberIn, textIn, type Fields } from '../chat-row';

const AMOUNT = 1;
const ALL_COURSES = 1;
const FROM_NEXT_DAY = 1;

/**
 * Keeps the date and drops the time: "2030-05-01 08:00:00" becomes "2030.05.01".
 */
const dayIn = (fields: Fields, name: string) => textIn(fields, name).slice(0, 10).replaceAll('-', '.');

/**
 * A coupon's discount: large and small part, as in "8" ".5折" and "￥5" ".50". Messages write ten yuan as
 * "￥10.00", the teacher's list as "￥10".
 */
export function discountOf(coupon: Fields, isMessage = true): [large: string, small: string] {
  // Every value but 1 is handled as a rate, not as an amount of money.
  if (numberIn(coupon, 'discount_way') !== AMOUNT) {
    const rate = formatDiscount(numberIn(coupon, 'discount_percent'), translator.locale);
    const [large, small] = splitDiscount(rate);
    return [large, small + (translator.locale === 'en' ? ' ' : '') + t('l_countOff')];
  }
  const price = numberIn(coupon, 'price') / 100;
  // In a message only a one-digit price goes without cents: 500 gives "￥5" and "", 1000 gives
  // "￥10" and ".00". The list asks for a fraction instead, so 1000 gives "￥10" and "".
  const hasCents = isMessage ? String(price).length > 1 : !Number.isInteger(price);
  // The last three characters are the point and two digits: 550 is 5.5, then "5.50", then ".50".
  return [`￥${Math.floor(price)}`, hasCents ? price.toFixed(2).slice(-3) : ''];
}

/** From which price on it counts; the teacher's list says once more what it takes off then. */
export function thresholdOf(coupon: Fields, isMessage = true): string {
  const least = numberIn(coupon, 'require_price') / 100;
  if (!least) return t('l_nothreshold');
  // A rate has no fixed sum to take off, so the list uses the short wording for it as well.
  if (isMessage || numberIn(coupon, 'discount_way') !== AMOUNT)
    return `${t('l_achieve')}${least} ${t('l_available').trimStart()}`;
  return `${t('l_achieve')}￥${least}${t('l_minus')}￥${numberIn(coupon, 'price') / 100}`;
}

export const scopeOf = (coupon: Fields) =>
  t(numberIn(coupon, 'type') === ALL_COURSES ? 'l_allClassCanuse' : 'l_partClassCanuse');

export function validityOf(coupon: Fields): string[] {
  const days = numberIn(coupon, 'valid_day');
  const isLater = numberIn(coupon, 'valid_after') === FROM_NEXT_DAY;
  const inDays = isLater
    ? `${t('l_validDateText_1')}${days}${t('l_validDateText_2')}${t('l_nextDayGet')}`
    : `${t('l_fromDayGet')}${days}${t('l_validDateText_2')}`;
  const dates = `${dayIn(coupon, 'valid_at')}${t('l_to')}${dayIn(coupon, 'invalid_at')}`;
  // Days come before dates when a coupon has both; with neither the result is an empty array.
  return [...(days ? [inDays] : []), ...(textIn(coupon, 'valid_at') ? [dates] : [])];
}
