/** Fen as the platform writes prices: 19900 → "¥199", 550 → "¥5.5". */
export const priceText = (fen: unknown): string => `¥${(Number(fen) || 0) / 100}`;

/** Of goods as the server lists them: what they cost today. */
export const goodsPrice = (goods: { price?: unknown; is_activity?: unknown; activity_price?: unknown }) =>
  priceText(Number(goods.is_activity) ? goods.activity_price : goods.price);
