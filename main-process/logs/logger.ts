import { mkdirSync, openSync, renameSync, statSync, writeSync } from 'node:fs';
import { join } from 'node:path';
import type { LogLevel } from '@common/channels';
import { maskedText } from '@common/masking';
import { createPathShortener } from './short-paths';

/** Writes one line; levels other than the known ones only leave a note on the console. */
export type Print = (level: string, content: unknown) => void;

/** Level → whether the daily file, which users send with their reports, takes it. */
const LEVELS: Record<LogLevel, boolean> = {
  error: true,
  warn: true,
  info: true,
  verbose: false,
  debug: true,
  silly: false,
};

const GENERAL_FILE = 'general.log';
const LARGEST_GENERAL_FILE = 10 * 1024 * 1024;

const pad = (value: number, digits = 2) => String(value).padStart(digits, '0');

export function dateStamp(date: Date): string {
  return `${date.getFullYear()}${pad(date.getMonth() + 1)}${pad(date.getDate())}`;
}

function timeStamp(date: Date): string {
  const day = `${date.getFullYear()}-${pad(date.getMonth() + 1)}-${pad(date.getDate())}`;
  const time = `${pad(date.getHours())}:${pad(date.getMinutes())}:${pad(date.getSeconds())}`;
  return `${day} ${time}.${pad(date.getMilliseconds(), 3)}`;
}

/** The daily file carries the date of the start, also after midnight. */
export function createLogger(
  folder: string,
  toConsole: (line: string) => void = (line) => process.stderr.write(`${line}\n`),
  now = () => new Date(),
): Print {
  mkdirSync(folder, { recursive: true });
  const generalPath = join(folder, GENERAL_FILE);
  const size = statSync(generalPath, { throwIfNoEntry: false })?.size ?? 0;
  if (size > LARGEST_GENERAL_FILE) renameSync(generalPath, join(folder, `old-${GENERAL_FILE}`));
  const general = openSync(generalPath, 'a', 0o600);
  const daily = openSync(join(folder, `quorvoLog_${dateStamp(now())}.log`), 'a', 0o600);

  const shortened = createPathShortener();

  function write(file: number, line: string): void {
    try {
      writeSync(file, `${line}\n`);
    } catch {
      // Ignore write errors, such as a full disk; the console still has the line.
    }
  }

  return (level, content) => {
    if (!Object.hasOwn(LEVELS, level)) return toConsole(`${level} is undifined`);
    const line = `[${timeStamp(now())}] [${level}] ${shortened(maskedText(content))}`;
    toConsole(line);
    write(general, line);
    if (LEVELS[level as LogLevel]) write(daily, line);
  };
}
