export * from './clients';
export type { FormFields } from './form';
export * from './http-client';
export * from './http-failure';
