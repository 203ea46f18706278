export * from './analytics-events';
export * from './input-kinds';
export * from './lessons';
export * from './login';
export * from './roles';
export * from './virtual-background';
