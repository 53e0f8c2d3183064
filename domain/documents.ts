/**
 * The data model of the document database: paths, queries and writes. A collection path has an odd number of segments
 * ("users/ab12/cart"), a document path an even one.
 */

/** Anything that a document can hold. Dates are `Date` at any depth. */
export type Value = null | boolean | number | string | Date | Value[] | { [key: string]: Value };

/** A record as pages see it: its own fields, with the document's id in `id`. */
// eslint-disable-next-line @typescript-eslint/no-explicit-any -- staff decide at run time what records hold
export type Data = Record<string, any>;

/** "address.city" reaches into maps; a list of keys is taken literally, for keys that hold dots or blanks. */
export type FieldPath = string | readonly string[];

export type Operator = '<' | '<=' | '==' | '>' | '>=' | '!=' | 'array-contains' | 'array-contains-any' | 'in' | 'not-in';

export interface Condition {
  field: FieldPath;
  op: Operator;
  value: unknown;
}

export interface Order {
  field: FieldPath;
  direction: 'asc' | 'desc';
}

/** A cursor (pagination): one value for each `orderBy`, then perhaps the document's id and path. */
export interface Cursor {
  values: unknown[];
  inclusive: boolean;
}

export interface QuerySpec {
  /** A collection's path, or with `group` the last segment of every collection that counts. */
  collection: string;
  group?: boolean;
  where: Condition[];
  order: Order[];
  limit?: number;
  /** With `limit`: the last ones instead of the first ones, still in order. */
  fromEnd?: boolean;
  start?: Cursor;
  end?: Cursor;
  /** Fields that the answer leaves out, also in maps and in the maps of lists: "options.items.times". */
  without?: string[];
}

export type Write =
  | { type: 'set' | 'merge'; path: string; data: Data }
  | { type: 'update'; path: string; changes: [FieldPath, unknown][] }
  /** A three-way merge with what others wrote since `read`. Fields in neither `read` nor `now` stay as they are. */
  | { type: 'edit'; path: string; read: Data; now: Data; byPlace?: readonly string[] }
  | { type: 'delete'; path: string };

/** A change relative to the stored value, such as an increment. */
export class FieldChange {
  readonly kind: 'increment' | 'arrayUnion' | 'arrayRemove';
  readonly operand: unknown;
  constructor(kind: FieldChange['kind'], operand: unknown) {
    this.kind = kind;
    this.operand = operand;
  }
}

export const increment = (by: number) => new FieldChange('increment', by);
export const arrayUnion = (...items: unknown[]) => new FieldChange('arrayUnion', items);
export const arrayRemove = (...items: unknown[]) => new FieldChange('arrayRemove', items);

/** Why a read or write was refused. The message is fit for a person to read. */
export class DocumentError extends Error {
  override readonly name = 'DocumentError';
  /** "taken": somebody else was faster, and staff may write it all the same. */
  readonly code: 'denied' | 'taken' | 'missing' | 'invalid' | 'conflict' | 'offline' | 'failed';
  constructor(code: DocumentError['code'], message: string) {
    super(message);
    this.code = code;
  }
}

const letters = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789';

let heard: (id: string) => void = () => undefined;
/** The backend listens to new ids, to recognise repeated writes of a handler. */
export const hearNewIds = (listener: typeof heard) => void (heard = listener);

/** 20 letters and digits, made wherever the document is made. */
export function newId(): string {
  let id = '';
  while (id.length < 20) {
    for (const byte of crypto.getRandomValues(new Uint8Array(32))) {
      // 248 is the largest multiple of 62 in a byte: above it some letters would come up more often
      if (byte < 248 && id.length < 20) id += letters[byte % 62];
    }
  }
  heard(id);
  return id;
}
