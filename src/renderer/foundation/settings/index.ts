export * from './clock';
export * from './local-store';
export * from './own-account';
export * from './system-info';
