/** A line of the table that `npm run bench` prints. */
export const figure = (what: string, value: number, unit: string) =>
  console.log(`${what.padEnd(60, ' .')} ${value.toLocaleString('en', { maximumFractionDigits: value < 10 ? 2 : 0 }).padStart(9)} ${unit}`);

export const median = (values: number[]) => values.toSorted((a, b) => a - b)[values.length >> 1]!;
