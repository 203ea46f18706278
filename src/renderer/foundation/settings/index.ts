export * from './drafts';
export * from './local-store';
export * from './system-info';
