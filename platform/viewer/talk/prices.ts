/** Fen as the platform writes prices: 19900 → "¥199", 550 → "¥5.5". */
export const priceText = (fen: unknown): string => `¥${(Number(fen) || 0) / 100}`;
