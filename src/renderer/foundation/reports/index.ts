export * from './analytics-client';
export * from './big-class-kpi';
export * from './error-monitor';
export * from './error-queue';
export * from './public-class-report';
export * from './sensors-log';
