export * from './clock';
export * from './local-store';
export * from './system-info';
