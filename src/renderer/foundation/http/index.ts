export * from './clients';
export * from './http-client';
export { FailureCodes, failureText, HttpFailure, isUnanswered } from './http-failure';
export * from './outcome';
export * from './in-step';
