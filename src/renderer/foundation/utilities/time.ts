export function padTwo(number: number): string {
  return String(number).padStart(2, '0');
}

/**
 * Fills `y`, `M`, `d`, `h`, `m`, `s`, `q` (quarter) and `S` (milliseconds): one letter gives the plain
 * number, more letters at least two digits, and a run of `y` that many last digits of the year.
 */
export function formatDate(format: string, date: Date = new Date()): string {
  const parts: Record<string, number> = {
    M: date.getMonth() + 1,
    d: date.getDate(),
    h: date.getHours(),
    m: date.getMinutes(),
    s: date.getSeconds(),
    q: Math.floor(date.getMonth() / 3) + 1,
    S: date.getMilliseconds(),
  };
  const filled = new Set<string>();
  return format.replace(/y+|M+|d+|h+|m+|s+|q+|S+/g, (run) => {
    const token = run[0]!;
    if (filled.has(token)) return run;
    filled.add(token);
    if (token === 'y') return String(date.getFullYear()).padStart(4, '0').slice(-run.length);
    return run.length === 1 ? String(parts[token]) : padTwo(parts[token]!);
  });
}

/**
 * Fills `dd`, `hh`, `mm` and `ss`. Time of a unit that the format lacks goes into the next smaller one,
 * so that "hh:mm:ss" shows 25 hours and not a lost day.
 */
export function formatDuration(seconds: number, format: string): string {
  let rest = Math.floor(seconds);
  let text = format;
  for (const [token, size] of [
    ['dd', 86_400],
    ['hh', 3600],
    ['mm', 60],
    ['ss', 1],
  ] as const) {
    if (!format.includes(token)) continue;
    text = text.replace(token, padTwo(Math.floor(rest / size)));
    rest %= size;
  }
  return text;
}

/** "01:02:05"; "" for a time that has passed. */
export function secondsToClock(seconds: number): string {
  return seconds < 0 ? '' : formatDuration(seconds, 'hh:mm:ss');
}

export const HALF_HOUR_SECONDS = 1800;

/** The half hour before a class: its students may enter, and its interactive stage begins. */
export function isWithinHalfHour(seconds = 0): boolean {
  return seconds <= HALF_HOUR_SECONDS;
}

/** Local midnight `days` later. Counts calendar days, so that clock changes neither double nor drop one. */
export function addDays(date: Date, days: number): Date {
  return new Date(date.getFullYear(), date.getMonth(), date.getDate() + days);
}
