/**
 * Numbers the ways to log in, kept as literal types.
 */
export const LoginTypes = { WECHAT: 0, PHONE: 1 } as const;
