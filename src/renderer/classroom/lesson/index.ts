export * from './lesson-answers';
export * from './lesson-data';
export * from './lesson-ids';
