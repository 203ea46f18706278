export * from './board-tiles';
export * from './class-messages';
export * from './im-messages';
export * from './member-orders';
export * from './screen-share';
export * from './tools';
