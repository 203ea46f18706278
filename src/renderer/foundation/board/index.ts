export * from './board-files';
export * from './board-messages';
export * from './cursors';
export * from './drawing';
export * from './follow-board';
export * from './settles-on-board';
export * from './tools';
export * from './undo-key';
