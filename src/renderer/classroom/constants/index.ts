export * from './board-tiles';
export * from './class-messages';
export * from './member-orders';
export * from './screen-share';
export * from './tool-messages';
export * from '@common/class-message-kinds';
export * from '@common/class-tools';
