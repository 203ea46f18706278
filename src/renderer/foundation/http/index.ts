export * from './clients';
export * from './http-client';
export * from './http-failure';
