export * from './big-class-ipc';
export * from './sub-window-channels';
export * from './sub-window-ipc';
