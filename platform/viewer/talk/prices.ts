import { t } from '../texts';

/** Fen as the platform writes prices: 19900 → "¥199", 550 → "¥5.5". */
export const priceText = (fen: unknown): string => `¥${(Number(fen) || 0) / 100}`;

type Priced = Partial<Record<'price' | 'line_price' | 'is_activity' | 'activity_price', unknown>>;

/** Of goods as the server lists them: what they cost today. */
export function goodsPrice(goods: Priced): string {
  const fen = Number(goods.is_activity) ? goods.activity_price : goods.price;
  return Number(fen) ? priceText(fen) : t('free');
}

/** The higher price that goods have otherwise. */
export function priceBefore({ price, line_price, is_activity }: Priced): string {
  const fen = Number(line_price) || (Number(is_activity) && Number(price));
  return fen ? priceText(fen) : '';
}

const AMOUNT = 1;

/** A coupon's discount, and the lowest price for it. */
export function couponText(coupon: Record<string, unknown>): string {
  const percent = Number(coupon.discount_percent) || 0;
  const discount =
    Number(coupon.discount_way) === AMOUNT
      ? t('couponAmount', { amount: priceText(coupon.price) })
      : t('couponRate', { rate: percent / 10, percent: 100 - percent });
  const least = Number(coupon.require_price);
  return least ? `${discount} · ${t('couponFrom', { price: priceText(least) })}` : discount;
}
