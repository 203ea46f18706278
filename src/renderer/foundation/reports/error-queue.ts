/*
 * Collects error reports in a waiting list and posts at most one per timer tick. Reporting drops
 * quick repeats, masks the rest and starts the timer; each tick hands the oldest record to a
 * sender, which puts it back at the front if the request fails. The timer stops when the list is
 * empty, and the next accepted report starts it again. Three failures in a row, or the server's
 * stop code, end the sending for as long as the queue lives.
 */
import { maskSecrets } from '@common/masking';
import { BridgeBase } from '../bridge/bridge-base';
import { encodeForm } from '../utilities/form';
import { LocalStore } from '../settings/local-store';
import { plainFields } from './plain-fields';

/** Error categories of the operator's statistics. */
export const ErrorTypes = {
  NO_ANSWER: 1000,
  BAD_ANSWER: 2000,
  WHITEBOARD: 4000,
  AUDIO_VIDEO: 5000,
  IM: 10000,
  LOST_CHAT_MESSAGE: 12000,
} as const;
export type ErrorType = (typeof ErrorTypes)[keyof typeof ErrorTypes];

interface ErrorRecord {
  error_type: ErrorType;
  error_msg: Record<string, unknown>;
}

const PATH = 'log/qv.big_class.log.error_report';
const COMMON_FIELDS = ['token', 'role', 'sv', 'sw', 'dn', 'real_user_id'] as const;
const REPEAT_MS = 3000;
const PUMP_MS = 300;
const TIMEOUT_MS = 10_000;
const MAXIMUM_WAITING = 100;
const MAXIMUM_IN_FLIGHT = 5;
const MAXIMUM_FAILURES = 3;
/** The server's request to send no more reports from this page. */
const STOP_CODE = -10000;

const ipc = new BridgeBase();

async function post(record: ErrorRecord): Promise<{ code?: number } | null> {
  const { protocol, hostname } = ipc.getConfig('bigClass', 'protocol', 'hostname');
  const response = await fetch(
    `${protocol}://${hostname}/${PATH}?${encodeForm(LocalStore.getData(...COMMON_FIELDS))}`,
    {
      method: 'POST',
      headers: { 'Content-Type': 'application/x-www-form-urlencoded; charset=UTF-8' },
      body: encodeForm({
        error_type: record.error_type,
        error_msg: JSON.stringify(record.error_msg),
        is_front: 1,
      }),
      signal: AbortSignal.timeout(TIMEOUT_MS),
    },
  );
  // `fetch` resolves for error statuses too; without this throw a 500 would count as delivered and
  // the record wouldn't be queued again.
  if (!response.ok) throw new Error(`HTTP status ${response.status}`);
  // Delivered reports are not resent, even when the response is unreadable.
  return response.json().catch(() => null);
}

/**
 * Rate-limited queue of error reports, so that an outage doesn't cause a burst of further requests. Callers
 * never wait for it and it never throws.
 */
export class ErrorReportQueue {
  private readonly waiting: ErrorRecord[] = [];
  private isEnabled = true;
  private failuresInRow = 0;
  private inFlight = 0;
  /**
   * The last report that wasn't a repeat. With `-Infinity` the first one can't fall within the
   * repeat time.
   */
  private last: { type?: ErrorType; url?: unknown; time: number } = { time: -Infinity };
  private pump?: ReturnType<typeof setInterval>;

  reportError(type: ErrorType, fields: object): void {
    const time = performance.now();
    const { url } = fields as { url?: unknown };
    // Repeats don't renew `last`, so a steady error still gets through at intervals: of reports at
    // 0, 2000, 2900 and 3100 ms, the first and the last pass. Without a `url`, the type and time
    // alone decide.
    const isRepeat =
      type === this.last.type && (!url || url === this.last.url) && time - this.last.time <= REPEAT_MS;
    if (isRepeat) return;
    this.last = { type, url: url || this.last.url, time };

    // A full list drops the new report and keeps the older ones.
    if (this.waiting.length < MAXIMUM_WAITING) {
      const errTime = new Date().toLocaleString();
      this.waiting.push({ error_type: type, error_msg: { errTime, ...maskSecrets(plainFields(fields)) } });
    }
    if (this.isEnabled) this.pump ??= setInterval(() => this.sendNext(), PUMP_MS);
  }

  private sendNext(): void {
    if (this.waiting.length === 0) this.stopPump();
    else if (this.inFlight < MAXIMUM_IN_FLIGHT) void this.send(this.waiting.shift()!);
  }

  private async send(record: ErrorRecord): Promise<void> {
    const text = JSON.stringify(record);
    console.log(text, 'begin!');
    this.inFlight += 1;
    try {
      const answer = await post(record);
      console.log(text, 'over!');
      this.failuresInRow = 0;
      if (answer?.code === STOP_CODE) this.disable();
    } catch {
      console.log(text, 'over fail!');
      this.failuresInRow += 1;
      this.waiting.unshift(record);
      if (this.failuresInRow >= MAXIMUM_FAILURES) this.disable();
    } finally {
      this.inFlight -= 1;
    }
  }

  private disable(): void {
    this.isEnabled = false;
    this.stopPump();
  }

  private stopPump(): void {
    clearInterval(this.pump);
    this.pump = undefined;
  }
}

const queue = new ErrorReportQueue();

/** `reportError(ErrorTypes.WHITEBOARD, { code, msg })` */
export function reportError(type: ErrorType, fields: object): void {
  queue.reportError(type, fields);
}
