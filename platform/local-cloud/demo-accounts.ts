/** Everybody on the local platform logs in with these; it listens on this machine only. */
const DEMO_PASSWORD = 'demo1234';
/** Precomputed: hashing at each start takes time. */
export const DEMO_PASSWORD_HASH =
  '135d0fc762508d14486a815b8187fc44.3cd5df36d1e543c91de0bde38b8500ddcfdb759390403f7ee674aa7c661ebed7';
export const DEMO_SMS_CODE = '123456';

/** Printed at start. */
export function demoAccountsText(): string {
  return [
    `Demo accounts (password ${DEMO_PASSWORD}, SMS code ${DEMO_SMS_CODE}):`,
    '  13800000001  teacher        13800000003  assistant',
    '  13800000002  second teacher 13800000004  third teacher',
    '  13800000011 … 18  students',
  ].join('\n');
}
