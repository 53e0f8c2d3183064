/** A line of the table that `npm run bench` prints, with the goal if there is one. */
export const figure = (what: string, value: number, unit: string, goal?: number) => {
  const text = (number: number) => number.toLocaleString('en', { maximumFractionDigits: number < 10 ? 2 : 0 });
  console.log(`${what.padEnd(66, ' .')} ${text(value).padStart(9)} ${unit}${goal === undefined ? '' : ` (goal ${text(goal)})`}`);
};

export const median = (values: number[]) => values.toSorted((a, b) => a - b)[values.length >> 1]!;

/** How long others wait for all reads but one of so many, and for the slowest of all. */
export function readsByOthers(during: string, waits: number[], goal: number, of = 1000) {
  waits.sort((a, b) => a - b);
  figure(`… ${of - 1} of ${of} reads by others, ${during}`, waits[Math.floor(waits.length * (1 - 1 / of))]!, 'ms', goal);
  figure('… the longest one', waits.at(-1)!, 'ms');
}
