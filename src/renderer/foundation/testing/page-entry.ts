/** The foundation's exports for test pages. */
export * from '../http';
export * from '../reports';
export * from '../page';
export * from '../settings';
export * from '../utilities';
export { installFakeShell } from './fake-shell';
