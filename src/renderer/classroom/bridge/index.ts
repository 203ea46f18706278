export * from './big-class-ipc';
export * from './class-page-messages';
export * from './open-window-from';
export * from './sub-window-ipc';
