export * from './bridge-base';
export * from './entrance-ipc';
export * from './page-messages';
