export * from './lesson-answers';
export * from './lesson-data';
