/** Applications of the real-time services: signatures and message groups belong to one of them. */
export const BIG_CLASS_APP_ID = '1400100001';
export const PUBLIC_CLASS_APP_ID = '1400100002';
