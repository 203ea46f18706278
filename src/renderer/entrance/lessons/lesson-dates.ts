/*
 * Turns the server's time strings into short labels by cutting fixed positions, so the strings
 * must keep their exact layout.
 */
import { t } from '@foundation/language';
import { addDays, formatDate } from '@foundation/utilities';

/** The server writes times as the client's clock shows them: "2026-03-09 19:00:00". */
export const clockOf = (time: string): string => time.slice(11, 16);

export const clockSpan = (start: string, stop: string): string => `${clockOf(start)}-${clockOf(stop)}`;

function dayOf(start: string): string {
  // One `now` serves all comparisons, so midnight can't fall between them. Within this year
  // "2026-03-09" becomes "03-09"; other years stay whole.
  const now = new Date();
  const date = start.slice(0, 10);
  if (date === formatDate('yyyy-MM-dd', now)) return t('today');
  if (date === formatDate('yyyy-MM-dd', addDays(now, 1))) return t('tomorrow');
  return date.startsWith(formatDate('yyyy', now)) ? date.slice(5) : date;
}

/** "Today 09:00-10:00", "03-09 09:00-10:00"; "" when a time is missing. */
export function formatStartTime(start?: string, stop?: string): string {
  return start && stop ? `${dayOf(start)} ${clockSpan(start, stop)}` : '';
}
