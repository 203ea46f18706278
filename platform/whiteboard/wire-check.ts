import { isStudentId } from '@common/member-ids';
import { hasOnlyPlainPictures } from '@common/plain-pictures';
import type { SyncRecord } from './records';

/** Validation of records from other clients. Invalid ones are dropped. */

type Check = (value: any) => boolean;

const MOST_PAGES = 5000;
/**
 * Every change moves the clocks of all members on, so one that jumps to the largest number would leave none for
 * the next. No class comes near these two: the steps for a member who drew without a connection, and the end.
 */
const LONGEST_CLOCK_STEP = 1e6;
const LAST_CLOCK = 1e15;

const number: Check = (value) => Number.isFinite(value) && Math.abs(value) < 1e9;
const text: Check = (value) => typeof value === 'string';
const optional =
  (check: Check): Check =>
  (value) =>
    value === undefined || check(value);
const listOf =
  (check: Check): Check =>
  (value) =>
    Array.isArray(value) && value.every(check);
const fields =
  (checks: Record<string, Check>): Check =>
  (value) =>
    typeof value === 'object' &&
    value !== null &&
    Object.entries(checks).every(([name, check]) => check(value[name]));

const point = fields({ x: number, y: number });
const extent = fields({ w: number, h: number });
const pairs: Check = (value) => listOf(number)(value) && value.length % 2 === 0;
const counts: Check = (value) => fields({})(value) && Object.values(value).every(number);
const pages: Check = (value) => Number.isInteger(value) && value > 0 && value <= MOST_PAGES;
const step: Check = (value) => Number.isInteger(value) && value >= 0;
const scale: Check = (value) => number(value) && value >= 100;
const media = { state: (value: unknown) => value === 'play' || value === 'pause', time: number };

const ACTIONS: Record<number, Check> = {
  2: fields({ el: text, x: number, y: number, p: pairs, w: optional(number), c: optional(text) }),
  3: fields({ el: text, from: point, endPoint: point, w: number, c: text }),
  4: fields({ el: text, at: point, w: optional(number), text, size: number, c: text }),
  5: fields({ el: text, at: point, size: extent, url: text }),
  6: fields({ els: listOf(fields({ el: text, at: point, size: extent })) }),
  7: fields({ els: listOf(text) }),
  8: fields({ els: listOf(text) }),
  9: fields({ seen: counts }),
  13: point,
  101: fields({ fid: text, id: text }),
  102: fields({ fid: text, id: text }),
  201: fields({ fid: text, kind: text, title: text, url: text, pages }),
  202: fields({ fid: text }),
  301: fields({ scale, cx: number, cy: number }),
  401: fields({ toBoardId: text, fid: text, step: optional(step) }),
  402: fields({ step }),
  701: fields({ fid: text, ...media }),
  702: fields({ el: text, ...media }),
  703: fields({ el: text, url: text }),
  704: fields({ el: text }),
};

const action: Check = (value) => ACTIONS[value?.action]?.(value) ?? false;
const isWellFormed = fields({
  seq: (value) => Array.isArray(value) && text(value[0]) && Number.isSafeInteger(value[1]) && value[1] >= 0,
  value: fields({
    operator: text,
    boardId: text,
    clock: (value) => Number.isSafeInteger(value) && value >= 0 && value < LAST_CLOCK,
    actions: (value) => listOf(action)(value) && value.length === 1,
  }),
});

export function isSyncRecord(record: unknown): record is SyncRecord {
  if (!isWellFormed(record)) return false;
  const { value } = record as SyncRecord;
  return !isStudentId(value.operator) || hasOnlyPlainPictures(value.actions);
}

/**
 * Validates a record; undefined when it is invalid, or far ahead of `nextClock`. Simple clients send no clock: their changes count as the
 * latest. Their "clear" lists the elements, so it is read as hiding them.
 */
export function readRecord(record: any, nextClock: number): SyncRecord | undefined {
  const value = { clock: nextClock, ...record?.value };
  const [action, ...others] = Array.isArray(value.actions) ? value.actions : [];
  if (action?.action === 9 && action.els) value.actions = [{ action: 7, els: action.els }, ...others];
  const complete = { ...record, value };
  const isSound = isSyncRecord(complete) && complete.value.clock - nextClock <= LONGEST_CLOCK_STEP;
  return isSound ? complete : undefined;
}
