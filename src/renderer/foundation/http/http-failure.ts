export const FailureCodes = { UNREADABLE: -10, NO_ANSWER: -11 } as const;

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

/** What every failed request rejects with. */
export class HttpFailure extends Error implements FailureRecord {
  override readonly name = 'HttpFailure';
  readonly url: string;
  readonly msg: string;
  readonly code: number | undefined;
  readonly bizCode: string | number | undefined;
  readonly data: any;

  constructor(record: FailureRecord) {
    super(record.msg);
    this.url = record.url;
    this.msg = record.msg;
    this.code = record.code;
    this.bizCode = record.bizCode;
    this.data = record.data;
  }
}

/** Words for the user, whatever was thrown: `catch (error) { toast.error(messageOf(error)) }`. */
export function messageOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error ?? '');
}
