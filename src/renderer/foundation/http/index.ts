export * from './clients';
export * from './http-client';
export { FailureCodes, failureText, HttpFailure, type FailureRecord } from './http-failure';
