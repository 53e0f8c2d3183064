import { dayjs } from '#domain/dates';

const written = (pattern: string) => (date: Date) => dayjs(date).format(pattern);

/** How the calendar writes dates, on the clocks of the device. */
export const CustomDateFormatter = {
  weekViewColumnHeader: written('ddd'),
  weekViewColumnSubHeader: written('DD/M'),
  dayViewTitle: written('dddd, MMMM D, YYYY'),
  dayViewHour: written('HH:mm'),
};
