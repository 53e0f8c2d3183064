/** Formula injection: what people have typed must not run in the spreadsheet of whoever opens the file. */

const formula = /^'*[=+\-@\t\r\n]/;
/** "-12.50" or "+61 (0)2 1234-5678", which spreadsheets may take for numbers. */
const number = /^[+-][\d\s().-]*$/;

/** As it stands in the file: an apostrophe in front makes it text. */
export const withoutFormula = (text: string): string => (formula.test(text) && !number.test(text) ? `'${text}` : text);

/** As it was before. */
export const asTyped = (cell: string): string => (cell.startsWith("'") && formula.test(cell) ? cell.slice(1) : cell);
