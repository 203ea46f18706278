export * from './bridge-base';
export * from './entrance-ipc';
export * from './own-address';
export * from './page-messages';
