import { dayjs } from '#domain/dates';
import { everyMinute } from '../core/clock';
import type { Badge } from './badges.component';

/** How long ago, or how far ahead: "3 days ago". It stays right while the page is open. */
export function returnTimeRelative(time: Date | number | null | undefined): string {
  everyMinute();
  return time ? dayjs(time).fromNow() : '';
}

/** The same, as the first thing that stands out of a row. */
export const timeBadge = (time: Date | number | null | undefined, color: Badge[1] = 'dark'): Badge => [returnTimeRelative(time), color];
