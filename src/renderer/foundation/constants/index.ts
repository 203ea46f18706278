export * from './analytics-events';
export * from './lessons';
export * from './login';
export * from './terminals';
export * from '@common/roles';
