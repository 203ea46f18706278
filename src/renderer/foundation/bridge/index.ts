export * from './big-class-ipc';
export * from './bridge-base';
export * from './entrance-ipc';
export * from './page-messages';
export * from './sub-window-channels';
export * from './sub-window-ipc';
