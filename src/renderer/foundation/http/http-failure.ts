import { BridgeBase } from '../bridge/bridge-base';
import { t } from '../language';
import { captureCause } from '../reports/error-monitor';

const ipc = new BridgeBase();

/** Codes of the client itself, and the server's for an expired login. */
export const FailureCodes = { UNREADABLE: -10, NO_ANSWER: -11, NO_LOGIN: 401 } as const;

export interface FailureRecord {
  /** The path as the caller gave it. */
  url: string;
  /** Written for the user when the server refused. */
  msg: string;
  /** The server's code, or one of `FailureCodes`. */
  code: number | undefined;
  bizCode?: string | number;
  data?: unknown;
}

/** Rejection value of every failed request. */
export class HttpFailure extends Error implements FailureRecord {
  override readonly name = 'HttpFailure';
  readonly url: string;
  readonly msg: string;
  readonly code: number | undefined;
  readonly bizCode: string | number | undefined;
  readonly data: unknown;

  constructor(record: FailureRecord) {
    super(record.msg);
    this.url = record.url;
    this.msg = record.msg;
    this.code = record.code;
    this.bizCode = record.bizCode;
    this.data = record.data;
  }
}

export function messageOf(error: unknown): string {
  if (error instanceof Error) return error.message;
  const words = typeof error === 'object' ? (error as { msg?: unknown } | null)?.msg : error;
  return String(words ?? '');
}

/**
 * No readable answer came: whether the server did what it was asked for is open. Every other failure is a
 * refusal, which changes nothing.
 */
export const isUnanswered = (error: unknown): boolean =>
  error instanceof HttpFailure &&
  (error.code === FailureCodes.NO_ANSWER || error.code === FailureCodes.UNREADABLE);

const isBrokenFetch = (error: unknown): boolean =>
  error instanceof TypeError && error.message.startsWith('Failed to fetch');

/** Own mistakes: what the language throws by itself, in words for developers. */
const FAULTS = [TypeError, RangeError, ReferenceError, SyntaxError];
const isFault = (error: unknown): error is Error =>
  FAULTS.some((kind) => error instanceof kind) && !isBrokenFetch(error);

/** For whoever goes on after a failure: it stands in the log, and own mistakes reach the error monitoring. */
export function leaveTrace(error: unknown): void {
  if (isFault(error)) captureCause(error);
  else ipc.logFailure(error);
}

/**
 * Error message for the user, whatever was thrown: the server's own when it refused, `silentText` without a
 * readable response. `catch (error) { toast.error(failureText(error)) }`
 */
export function failureText(error: unknown, silentText: string = t('networkAnomaly')): string {
  leaveTrace(error);
  if (isUnanswered(error) || isBrokenFetch(error)) return silentText;
  const isForDevelopers = isFault(error) || error instanceof DOMException;
  return (!isForDevelopers && messageOf(error)) || t('l_operationFail');
}
