import { dateText } from '#domain/dates';
import { zoneOffset } from '#domain/time-zones';

const day = 24 * 60 * 60_000;

/** Times under the day on which a zone's clocks show them, earliest first. Days are midnights, as if they were UTC. */
export function freeDays(times: readonly Date[], zone: string): { date: number; times: Date[] }[] {
  const days = new Map<number, Date[]>();
  let [offset, known] = [0, -Infinity];
  for (const time of times.toSorted((a, b) => a.getTime() - b.getTime())) {
    const moment = time.getTime();
    // There may be thousands, and clocks change twice a year
    if (moment >= known) {
      offset = zoneOffset(time, zone);
      known = zoneOffset(new Date(moment + day), zone) === offset ? moment + day : moment;
    }
    const date = Math.floor((moment + offset) / day) * day;
    const others = days.get(date);
    if (others) others.push(time);
    else days.set(date, [time]);
  }
  return [...days].map(([date, times]) => ({ date, times }));
}

export const dayText = (date: number) => dateText(new Date(date), 'UTC', 'day');
export const timeText = (time: Date, zone: string) => dateText(time, zone, 'time');
