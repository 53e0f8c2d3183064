import { splitName } from '#domain/users';
import { emptyCell } from './csv.ts';

/** What a column can hold, by the name that it has in a file that needs no help. */
export const columnKeys = [
  { value: 'email', label: 'Email' },
  { value: 'phone', label: 'Phone' },
  { value: 'photo', label: 'Photo' },
  { value: 'firstName', label: 'First name' },
  { value: 'lastName', label: 'Last name' },
  { value: 'fullName', label: 'Full name' },
] as const;

const groupColumn = 'group:';
export const groupKey = (id: string): ColumnKey => `${groupColumn}${id}`;
export type ColumnKey = (typeof columnKeys)[number]['value'] | `${typeof groupColumn}${string}`;

/** A list of people, as it came in a file. */
export interface PeopleTable {
  headings: readonly string[];
  /** What each column holds. One without a key isn't read, and of two with the same one, the first is. */
  headingKeys: readonly (ColumnKey | null)[];
  dataArrays: readonly (readonly string[])[];
}

export const keyOf = (heading: string): ColumnKey | null => columnKeys.find(({ value }) => value === heading)?.value ?? null;

/** Somebody in the list, as far as it knows them. */
export interface ImportedPerson {
  email: string | null;
  phone: string | null;
  photo: string | null;
  firstName: string | null;
  lastName: string | null;
  groups: string[];
}

/** Null for a row that says of nobody who they are. */
export function personIn({ headingKeys }: Pick<PeopleTable, 'headingKeys'>, cells: readonly string[]): ImportedPerson | null {
  const cell = (key: ColumnKey) => {
    const text = cells[headingKeys.indexOf(key)]?.trim();
    return text && text !== emptyCell ? text : null;
  };
  const [firstName, lastName, phone] = [cell('firstName'), cell('lastName'), cell('phone')];
  const person = {
    email: cell('email'),
    phone: phone && /\d/.test(phone) ? phone : null,
    photo: cell('photo'),
    ...(firstName || lastName ? { firstName, lastName } : splitName(cell('fullName'))),
  };
  if (!Object.values(person).some(Boolean)) return null;
  const keys = new Set(headingKeys.filter((key) => key?.startsWith(groupColumn)));
  const groups = [...keys].filter((key) => cells[headingKeys.indexOf(key)] === 'TRUE').map((key) => key!.slice(groupColumn.length));
  return { ...person, groups };
}

/** Whether it is a number that can be called from everywhere. */
export const checkPhone = (text: string) => /^\+[1-9]\d{1,14}$/.test(text);

/** Writes all numbers as `read` gives them, which is asked once. What it doesn't know stays as it is. */
export async function withRepairedPhones<T extends PeopleTable>(
  table: T,
  read: (phones: readonly string[]) => Promise<readonly (string | null)[]>,
): Promise<T> {
  const column = table.headingKeys.indexOf('phone');
  const typed = [...new Set(table.dataArrays.flatMap((cells) => cells[column] ?? []))];
  const asked = typed.filter((phone) => phone !== emptyCell && !checkPhone(phone));
  if (!asked.length) return table;
  const known = await read(asked);
  const repaired = new Map(asked.map((phone, at) => [phone, known[at]]));
  const dataArrays = table.dataArrays.map((cells) => {
    const phone = repaired.get(cells[column] ?? emptyCell);
    return phone ? cells.with(column, phone) : cells;
  });
  return { ...table, dataArrays };
}

/** The way in which patterns are often written, "/^\w+/i", is taken, too. Null for what is no pattern. */
export function patternOf(text: string): RegExp | null {
  const [, source = text, flags = ''] = /^\/(.+)\/([a-z]*)$/.exec(text) ?? [];
  try {
    return text ? new RegExp(source, flags.replace(/[gy]/g, '')) : null;
  } catch {
    return null;
  }
}

const splitHeadings = { firstName: 'First name', lastName: 'Last name' } as const;

/** Adds a column for the first and one for the last name, with what each pattern finds in the full name. */
export function withSplitNames<T extends PeopleTable>(table: T, first: RegExp, last: RegExp): T {
  const column = table.headingKeys.indexOf('fullName');
  const end = table.headings.length;
  const headings = [...table.headings, ...Object.values(splitHeadings)];
  const headingKeys = [...table.headingKeys, null, null];
  for (const key of ['firstName', 'lastName'] as const) headingKeys[headings.indexOf(splitHeadings[key])] = key;
  const dataArrays = table.dataArrays.map((cells) => {
    const name = cells[column]!;
    const found = [first, last].map((pattern) => (name === emptyCell ? null : pattern.exec(name)?.[0]) || emptyCell);
    // Some rows have more cells than there are columns
    return cells.toSpliced(end, 0, ...found);
  });
  return { ...table, headings, headingKeys, dataArrays };
}
