import { asTyped } from '#domain/export/formulas';

/** Stands in every cell that holds nothing, and counts as nothing when the file says so itself. */
export const emptyCell = '-';

/** Spreadsheets separate by semicolons where numbers have a comma, and by tabs in Unicode. */
function separatorOf(text: string): string {
  const [headings] = /^(?:"[^"]*"|[^"\r\n])*/.exec(text)!;
  const count = (separator: string) => headings.replace(/"[^"]*"/g, '').split(separator).length;
  return [',', ';', '\t'].reduce((most, one) => (count(one) > count(most) ? one : most));
}

/** The rows of a file of separated values. All of them have a cell for each column of the first one. */
export function parseCSV(text: string): string[][] {
  const separator = separatorOf(text);
  const rows: string[][] = [];
  let row: string[] = [];
  let field: string | null = null;
  let quoted = false;
  for (let at = 0; at < text.length; at++) {
    const character = text[at]!;
    field ??= '';
    if (character === '"') {
      if (quoted && text[at + 1] === '"') field += text[++at];
      else quoted = !quoted;
    } else if (quoted) field += character;
    else if (character === separator) {
      row.push(field);
      field = null;
    } else if (character === '\n' || character === '\r') {
      if (character === '\r' && text[at + 1] === '\n') at++;
      rows.push([...row, field]);
      row = [];
      field = null;
    } else field += character;
  }
  if (field !== null) row.push(field);
  if (row.length) rows.push(row);
  const columns = rows[0]?.length ?? 0;
  return rows.map((cells) => Array.from({ length: Math.max(columns, cells.length) }, (_, i) => asTyped(cells[i] ?? '') || emptyCell));
}
