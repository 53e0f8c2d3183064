import type { Data } from '#domain/documents';
import type { Earlier } from '#domain/kinds';
import type { Entry } from '#domain/queries';
import { decode, encode } from '#domain/encoding';
import { splitPath } from '#domain/paths';
import { asRead } from '#domain/records';

/** A row of the documents table. */
export interface Row {
  row: number;
  collection: string;
  id: string;
  version: number;
  data: string;
  /** Its key in the index that found it. */
  key?: string;
}

/** For SQL: collections below records are found by their last name, too. (That of all others is their path.) */
export const isNested = "instr(collection, '/')";

/** A stored document. Its JSON is decoded only when somebody reads `data`. */
export class Stored implements Entry {
  readonly path: string;
  readonly id: string;
  /** A random number for each version, for optimistic locking. */
  readonly version: number;
  readonly text: string;
  private decoded: Data | undefined;
  private read: Data | undefined;
  private readonly earlier: Earlier | undefined;

  /** `decoded` is what the text says, if that is known already, and `before` the record until then. */
  constructor({ collection, id, version, data }: Omit<Row, 'row'>, decoded?: Data, before?: Stored | null) {
    this.decoded = decoded;
    this.earlier = before?.read && { stored: before.data, read: before.read };
    this.path = `${collection}/${id}`;
    this.id = id;
    this.version = version;
    this.text = data;
  }

  /** Without its text, and with these fields alone. */
  only(fields: readonly string[]): Stored {
    const { path, version, data } = this;
    const left = fields.filter((field) => Object.hasOwn(data, field)).map((field) => [field, data[field]]);
    return new Stored({ ...splitPath(path), version, data: '' }, Object.fromEntries(left));
  }

  get data(): Data {
    return (this.decoded ??= decode(this.text) as Data);
  }

  /** As everybody reads it. */
  get record(): Data {
    return (this.read ??= { ...asRead(this.path, this.data, this.earlier), id: this.id });
  }
}

export const recordOf = ({ record }: Stored): Data => record;

export interface Changed {
  path: string;
  collection: string;
  before: Stored | null;
  after: Stored | null;
}

/** Records as JSON. `show` leaves out fields that this person may not see. */
export const recordList = (records: Stored[], { show }: { show?: (record: Stored) => string }) =>
  `[${records.map((record) => `[${encode(record.path)},${show ? show(record) : record.text}]`).join()}]`;

/** The same in bytes. All of it as one text would take as much memory once more. */
export function recordBytes(head: string, records: Stored[], { show }: { show?: (record: Stored) => string }, end: string): Buffer {
  const parts = [head, '['];
  for (const record of records)
    parts.push(`${parts.length > 2 ? ',' : ''}[${encode(record.path)},`, show ? show(record) : record.text, ']');
  parts.push(']', end);
  const bytes = Buffer.from(new ArrayBuffer(parts.reduce((sum, part) => sum + Buffer.byteLength(part), 0)));
  let place = 0;
  for (const part of parts) place += bytes.write(part, place);
  return bytes;
}

/** In a buffer of its own, so that it can be transferred to another thread without copying. */
export const toBytes = (text: string) => Buffer.from(new TextEncoder().encode(text).buffer);
