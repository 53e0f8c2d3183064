/** A line of an editor for businesses whose money isn't among the currencies. */
export const otherMoney = {
  control: 'warning',
  label: 'Prices can’t be in this country’s own money yet. People see and pay them in the currency that is chosen here.',
} as const;
