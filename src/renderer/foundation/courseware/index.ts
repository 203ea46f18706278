export * from './kinds';
export * from './measures';
export * from './records';
export * from './rows';
export * from './upload-records';
