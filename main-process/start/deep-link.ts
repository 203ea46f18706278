export { privateKeyOf } from '@common/invitation';
