export * from './drive-service';
export * from './kinds';
export * from './measures';
export * from './object-uploads';
export * from './records';
export * from './rows';
export * from './upload-failure';
export * from './upload-records';
