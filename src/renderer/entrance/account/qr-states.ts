/**
 * Stages of a QR code, with QrState as the union 0 | 1 | 2.
 */
export const QrStates = { LOADING: 0, SHOWN: 1, FAILED: 2 } as const;
export type QrState = (typeof QrStates)[keyof typeof QrStates];
