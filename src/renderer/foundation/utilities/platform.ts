/**
 * Read once on loading; false where no `navigator` exists.
 */
export const isMac = typeof navigator !== 'undefined' && navigator.userAgent.includes('Mac');
