export * from './big-class-ipc';
export * from './class-page-messages';
export * from './sub-window-channels';
export * from './sub-window-ipc';
