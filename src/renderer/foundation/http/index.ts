export { again, every, insist, patiently, untilAccepted, untilAnswered } from './again';
export * from './clients';
export * from './http-client';
export { FailureCodes, failureText, HttpFailure, isUnanswered, leaveTrace } from './http-failure';
export * from './outcome';
export * from './in-step';
