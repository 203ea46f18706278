import { t } from '../texts';

/** Fen as the platform writes prices: 19900 → "¥199", 550 → "¥5.5". */
export const priceText = (fen: unknown): string => `¥${(Number(fen) || 0) / 100}`;

/** Of goods as the server lists them: what they cost today. */
export const goodsPrice = (goods: { price?: unknown; is_activity?: unknown; activity_price?: unknown }) =>
  priceText(Number(goods.is_activity) ? goods.activity_price : goods.price);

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
