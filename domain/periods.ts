import dayjs from 'dayjs';
import type { Dayjs, ManipulateType } from 'dayjs';

/** Date ranges for reports: periods that people choose from. Each also exists with "-to-date", which ends now. */
export const periods = ['calendar-year', 'financial-year', 'quarter', 'month', 'week', 'day'] as const;

interface Period {
  start: (now: Dayjs) => Dayjs;
  length: [number, ManipulateType];
}

const rules: Record<(typeof periods)[number], Period> = {
  'calendar-year': { start: (now) => now.startOf('year'), length: [1, 'year'] },
  'financial-year': { start: financialYearStart, length: [1, 'year'] },
  quarter: { start: (now) => now.startOf('month').subtract(now.month() % 3, 'month'), length: [3, 'month'] },
  month: { start: (now) => now.startOf('month'), length: [1, 'month'] },
  week: { start: (now) => now.startOf('day').subtract(now.day(), 'day'), length: [7, 'day'] },
  day: { start: (now) => now.startOf('day'), length: [1, 'day'] },
};

/** The year turns just after midnight on 1 July: that very instant still belongs to the old one. */
function financialYearStart(now: Dayjs) {
  const july = now.startOf('year').month(6);
  return july.isBefore(now) ? july : july.subtract(1, 'year');
}

interface CutOffDates {
  rangeStart: Date | null;
  rangeEnd: Date | null;
}

/**
 * The first and last instant of a period in local time. The timeframe counts in whole periods from the current one:
 * -1 is the last month, -2 the one before. Without a period, or with an unknown one, there are no limits.
 */
export function returnCutOffDates(
  period: string | null | undefined,
  timeframe: number | string | null | undefined = 0,
  now: Date = new Date(),
): CutOffDates {
  const name = periods.find((known) => period === known || period === `${known}-to-date`);
  if (!name) return { rangeStart: null, rangeEnd: null };

  const [count, unit] = rules[name].length;
  const shift = count * (parseInt(`${timeframe}`, 10) || 0);
  const start = rules[name].start(dayjs(now)).add(shift, unit);
  // Computed from the start. Moving the end would give 28 March after 28 February.
  const end = period === name ? start.add(count, unit).subtract(1, 'millisecond') : dayjs(now).add(shift, unit);
  return { rangeStart: start.toDate(), rangeEnd: end.toDate() };
}
