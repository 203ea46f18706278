import { t, translator } from '@foundation/language';
import type { Month } from './month';

const isChinese = translator.locale === 'zh';
const name = (day: Date, part: Intl.DateTimeFormatOptions): string =>
  new Intl.DateTimeFormat(isChinese ? 'zh-CN' : 'en-US', part).format(day);

/** "日" to "六", "Sun" to "Sat". */
export const weekdayNames = (week: readonly Date[]): string[] =>
  week.map((day) => name(day, { weekday: isChinese ? 'narrow' : 'short' }));

/** "2026年3月", "March 2026" */
export const monthTitle = ({ year, month }: Month): string =>
  t('yearMonth', { year, month: isChinese ? month + 1 : name(new Date(year, month, 1), { month: 'long' }) });

/** Beside the large figure of the day: "日/ 3月", "/ Mar". */
export const dayTitle = (day: Date): string =>
  `${t('day')}/ ${t('month', { x: isChinese ? day.getMonth() + 1 : name(day, { month: 'short' }) })}`;

/** "星期一", "Monday" */
export const weekdayTitle = (day: Date): string =>
  t('week', { x: name(day, { weekday: isChinese ? 'narrow' : 'long' }) });
