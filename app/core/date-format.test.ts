/*
 * Checks `formattedDate` against a table of formats: runs of letters, quoted words and named
 * styles, with midnight for the twelve-hour clock.
 */
import assert from 'node:assert/strict';
import { it } from 'node:test';
import { formattedDate } from './date-format.ts';

it('Dates are written in the format that staff typed', () => {
  const [evening, midnight] = [new Date(2027, 0, 4, 18, 5, 7), new Date(2026, 11, 31)];
  const cases: [date: Date, format: string, text: string][] = [
    [evening, 'MM yyy', '01 2027'],
    [evening, 'M/d/yy, h:mm a', '1/4/27, 6:05 PM'],
    [evening, 'EEEE, d MMMM', 'Monday, 4 January'],
    [evening, 'EEE dd.MMM.yyyy HH:mm:ss', 'Mon 04.Jan.2027 18:05:07'],
    [evening, "d 'of' MMMM, h 'o''clock'", "4 of January, 6 o'clock"],
    [midnight, 'd MMM YYYY, hh a', '31 Dec 2026, 12 AM'],
    [evening, 'mediumDate', 'Jan 4, 2027'],
    [evening, 'short', '1/4/27, 6:05 PM'],
  ];
  // The locale's own formats may put a narrow no-break space before "PM", so every kind of space
  // is compared as a plain one.
  for (const [date, format, text] of cases) assert.equal(formattedDate(date, format).replace(/\s/g, ' '), text, format);
});
