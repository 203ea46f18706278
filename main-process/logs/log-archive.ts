import { readdir, readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { LOGS_KEPT_DAYS } from '@common/log-days';
import { dateStamp } from './logger';

const USUAL_SPAN_DAYS = 7;
/** The daily file in use carries this date, however long the client runs. */
const STARTED = new Date();

interface LogSpan {
  /** Milliseconds within the newest day. */
  timeStamp: number;
  /** Earlier days to add. */
  days: number;
}

/** The request comes from a page: the time stamp names a folder, so it has to be a whole number. */
export function readLogSpan(timeStamp: unknown, day: unknown = USUAL_SPAN_DAYS): LogSpan {
  const time = Number(timeStamp);
  const days = Number(day);
  if (!/^\d+$/.test(String(timeStamp)) || Number.isNaN(new Date(time).getTime())) {
    throw new Error(`Log archive: ${timeStamp} is no time stamp`);
  }
  if (!Number.isInteger(days) || days < 0 || days > LOGS_KEPT_DAYS) {
    throw new Error(`Log archive: ${day} is no number of days from 0 to ${LOGS_KEPT_DAYS}`);
  }
  return { timeStamp: time, days };
}

/** By calendar, so that a clock change neither doubles nor drops a day. */
export function datesOf({ timeStamp, days }: LogSpan): string[] {
  const newest = new Date(timeStamp);
  return Array.from({ length: days + 1 }, (_, back) =>
    dateStamp(new Date(newest.getFullYear(), newest.getMonth(), newest.getDate() - back)),
  );
}

async function namesIn(folder: string): Promise<string[]> {
  try {
    const entries = await readdir(folder, { withFileTypes: true });
    return entries.filter((entry) => entry.isFile()).map((entry) => entry.name);
  } catch {
    return [];
  }
}

/** Daily files that no report can ask for any more. */
export async function deleteOldLogs(folder: string, now = Date.now()): Promise<void> {
  const oldest = datesOf({ timeStamp: now, days: LOGS_KEPT_DAYS }).at(-1)!;
  const isOld = (name: string) => (/^quorvoLog_(\d{8})\.log$/.exec(name)?.[1] ?? oldest) < oldest;
  await Promise.all((await namesIn(folder)).filter(isOld).map((name) => rm(join(folder, name))));
}

/** Zips the logs of the asked days; a missing folder counts as empty. */
export async function createLogArchive(
  folders: string[],
  span: LogSpan,
  started = STARTED,
): Promise<Uint8Array> {
  const dates = datesOf(span);
  if (started.getTime() <= span.timeStamp) dates.push(dateStamp(started));
  const files: Record<string, Uint8Array> = {};
  for (const folder of folders) {
    const names = (await namesIn(folder)).filter((name) => dates.some((date) => name.includes(date)));
    for (const name of names) {
      const place = name in files ? `${folders.indexOf(folder)}-${name}` : name;
      files[place] = await readFile(join(folder, name));
    }
  }
  // Loaded here, since it would slow every start down.
  const { zip } = await import('fflate');
  return await new Promise((resolve, reject) => {
    zip({ [`log-${span.timeStamp}`]: files }, (error, bytes) => (error ? reject(error) : resolve(bytes)));
  });
}
