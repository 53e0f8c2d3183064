import type { Data } from '#domain/documents';
import type { Entry } from '#domain/queries';
import { decode, encode } from '#domain/encoding';

/** A document as the database gives it. */
export interface Row {
  row: number;
  collection: string;
  id: string;
  version: number;
  data: string;
  /** Its place in the index that found it. */
  key?: string;
}

/** A document as it is stored and sent. Its text is only read when somebody looks into it. */
export class Stored implements Entry {
  readonly path: string;
  readonly id: string;
  /** Differs after every change. */
  readonly version: number;
  readonly text: string;
  private read: Data | undefined;

  constructor({ collection, id, version, data }: Omit<Row, 'row'>) {
    this.path = `${collection}/${id}`;
    this.id = id;
    this.version = version;
    this.text = data;
  }

  get data(): Data {
    return (this.read ??= decode(this.text) as Data);
  }
}

export interface Changed {
  path: string;
  collection: string;
  before: Stored | null;
  after: Stored | null;
}

/** As they are sent: `show` makes the text of a record of which not all is shown. */
export const recordList = (records: Stored[], { show }: { show?: (record: Stored) => string }) =>
  `[${records.map((record) => `[${encode(record.path)},${show ? show(record) : record.text}]`).join()}]`;

/** Never part of a larger buffer, so that they can be handed to another thread instead of copied. */
export const toBytes = (text: string) => Buffer.from(new TextEncoder().encode(text).buffer);
