/** The content of an asset as JSON text, for staff to edit. */
export const textOfData = (data: unknown): string => (data == null ? '' : JSON.stringify(data, null, 2));

const likeDate = /^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z$/;

const textsIn = (value: unknown): string[] => {
  if (typeof value === 'string') return likeDate.test(value) ? [value] : [];
  return typeof value === 'object' && value !== null ? Object.values(value).flatMap(textsIn) : [];
};

/** JSON has texts in place of dates. They become dates again, but for those that have been texts before. */
export function dataOfText(text: string, before: unknown): unknown {
  const texts = new Set(textsIn(before));
  return JSON.parse(text, (_, value: unknown) => {
    if (typeof value !== 'string' || !likeDate.test(value) || texts.has(value)) return value;
    const date = new Date(value);
    return Number.isNaN(date.getTime()) ? value : date;
  });
}
