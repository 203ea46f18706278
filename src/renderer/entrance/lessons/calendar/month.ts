import { addDays, formatDate } from '@foundation/utilities';

export interface Month {
  year: number;
  /** 0 to 11. */
  month: number;
}

export const monthOf = (day: Date): Month => ({ year: day.getFullYear(), month: day.getMonth() });
export const isSameMonth = (one: Month, other: Month): boolean =>
  one.year === other.year && one.month === other.month;

export const startOfDay = (day: Date): Date => addDays(day, 0);

/** "2026-03-09": days are told apart by it, for some days have no midnight. */
export const dayKey = (day: Date): string => formatDate('yyyy-MM-dd', day);

/** The weeks that show a month, Sundays first, filled up with days of its neighbours. */
export function visibleCalendar({ year, month }: Month): Date[][] {
  const first = new Date(year, month, 1);
  const start = addDays(first, -first.getDay());
  const hasSixthWeek = addDays(start, 35).getMonth() === month;
  return Array.from({ length: hasSixthWeek ? 6 : 5 }, (_, week) =>
    Array.from({ length: 7 }, (_, day) => addDays(start, 7 * week + day)),
  );
}
