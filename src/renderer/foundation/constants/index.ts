export * from './analytics-events';
export * from './im-messages';
export * from './lessons';
export * from './login';
export * from './members';
export * from './screen-share';
export * from './tools';
