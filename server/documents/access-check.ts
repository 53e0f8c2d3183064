/** Authorization (access control): applies the tables in `access.ts` to reads, queries and writes. */

import { DocumentError, type Data, type FieldPath, type Operator, type QuerySpec, type Write } from '#domain/documents';
import type { Followable } from '#domain/socket-protocol';
import { lastSegment } from '#domain/paths';
import { compareValues, keysOf, leaveOut, queryRules, type Entry, valueAt } from '#domain/queries';
import { secretIsSet } from '#domain/secrets';
import { decode, encode } from '#domain/encoding';
import type { Caller, Documents } from '../business.ts';
import { groupsOf } from './groups-of.ts';
import { match } from './patterns.ts';
import type { Changed, Stored } from './stored.ts';
import { nobody, type Right, type Row, type Secret, type Situation } from './rights.ts';

/** What a caller may see of a document or query. Views with the same key show the same, and share one live query. */
export interface View {
  key: string;
  caller: Caller | null;
  /** Whose share of the worker's time it uses: the person's id, or a guest's address. */
  who: string;
  /** As the caller asked it. */
  asked: Followable;
  what: Followable;
  allows?: (entry: Entry) => boolean;
  /** Turns a record into text with only the visible fields. */
  show?: (record: Stored) => string;
  /** The groups by which it was made, if it depends on any. */
  groups?: readonly string[];
}

type Seen = Omit<View, 'caller' | 'who' | 'asked'>;

interface OpenRow {
  segments: string[];
  /** The name of what stands for the document's id. */
  last: string;
  read: Right[];
  create: Right[];
  change: Right[];
  remove: Right[];
}

type Reads = Pick<Documents, 'read' | 'query'>;

/** One table of rights. */
export class AccessCheck {
  private readonly documents: Reads;
  /** Counts what opens or closes records without changing them. */
  private turn = 0;
  /** By the number of segments. */
  private readonly rows = new Map<number, OpenRow[]>();
  private readonly secrets: (Secret & { segments: string[] })[];

  constructor(rows: Row[], secretFields: Record<string, Secret>, documents: Reads) {
    this.documents = documents;
    for (const [path, read, create, change, remove] of rows) {
      const segments = path.split('/');
      const last = segments.at(-1)!.slice(1, -1);
      const row = { segments, last, read: [read].flat(), create: [create].flat(), change: [change].flat(), remove: [remove].flat() };
      this.rows.set(segments.length, [...(this.rows.get(segments.length) ?? []), row]);
    }
    this.secrets = Object.entries(secretFields).map(([path, secret]) => ({ segments: path.split('/'), ...secret }));
  }

  /** What was followed so far is worked out again for whoever follows it anew. */
  readonly renew = () => void this.turn++;

  /** Throws when the caller may see nothing of it. `from` is the address of a guest. */
  view(caller: Caller | null, what: Followable, from = ''): View {
    const seen = this.seen(caller, what);
    return {
      caller,
      who: caller?.uid ?? from,
      asked: what,
      ...(typeof what !== 'string' && what.without ? leaner(seen, what.without) : seen),
    };
  }

  private seen(caller: Caller | null, what: Followable): Seen {
    if (typeof what === 'string') return this.viewDocument(caller, what);
    const secrets = this.secrets.filter(({ segments }) => segments.at(-2) === lastSegment(what.collection));
    const asked = [...what.where, ...what.order].map(({ field }) => keysOf(field)[0] ?? '');
    if (secrets.some(({ field }) => asked.includes(field))) throw new DocumentError('denied', 'Nobody may search by a secret key.');
    const view = what.group ? this.viewGroup(caller, what) : this.viewCollection(caller, what, asked);
    if (secrets.length === 0 || view.show) return view;
    return { ...view, show: ({ path, data }) => encode(this.masked(path, data)) };
  }

  /** A first check before any work: throws when no record could make this write allowed. */
  expect(caller: Caller | null, writes: Write[]) {
    for (const [path, { type }] of new Map(writes.map((write) => [write.path, write]))) {
      const found = this.row(path.split('/'));
      const { create = [], change = [], remove = [] } = found?.row ?? {};
      const rights = type === 'delete' ? remove : [...change, ...create];
      const situation = this.situation(caller, found?.params ?? {}, []);
      if (!rights.some((right) => right.holds(situation))) throw refusal(caller, type === 'delete' ? 'delete' : 'write', path, rights);
    }
  }

  /** Throws when the caller may not make this change. */
  check(caller: Caller | null, { path, before, after }: Changed) {
    const [kind, verb] =
      before && after ? (['change', 'change'] as const) : after ? (['create', 'add'] as const) : (['remove', 'delete'] as const);
    const found = this.row(path.split('/'));
    const records = [before, after].filter((record) => record !== null).map(({ data }) => data);
    const rights = found?.row[kind] ?? [];
    if (!found || !rights.some((right) => right.holds(this.situation(caller, found.params, records))))
      throw refusal(caller, verb, path, rights);
  }

  /** Secret fields are read as a marker. Whoever writes the marker back keeps the stored secret. */
  unmask(write: Write): Write {
    const { field } = this.secretOf(write.path) ?? {};
    if (!field || write.type === 'delete') return write;
    if (write.type === 'update') return { ...write, changes: write.changes.filter(([, value]) => value !== secretIsSet) };
    const { [field]: sent, ...data } = write.type === 'edit' ? write.now : write.data;
    if (write.type === 'edit') {
      // A new secret replaces the old one: it must not be merged with it.
      const read = typeof sent === 'string' ? { ...write.read, [field]: undefined } : write.read;
      return { ...write, read, now: sent === secretIsSet ? data : write.now };
    }
    if (sent !== secretIsSet) return write;
    const key: unknown = this.documents.read(write.path)?.[field];
    return { ...write, data: key === undefined ? data : { ...data, [field]: key } };
  }

  private viewDocument(caller: Caller | null, path: string): Seen {
    const found = this.row(path.split('/'));
    const rights = found?.row.read ?? [];
    const stored = rights.some(({ byRecord }) => byRecord) ? this.documents.read(path) : null;
    const holds = (records: Data[]) => (right: Right) => !!found && right.holds(this.situation(caller, found.params, records));
    const secret = this.secretOf(path);
    const show = secret ? { show: ({ data }: Stored) => encode(this.masked(path, data)) } : {};

    const right = rights.find(holds(stored ? [stored] : []));
    if (!right) throw refusal(caller, 'read', path, rights);
    if (right.fields) return this.onlyFields(path, right.fields);
    if (right.part) return this.inParts(caller, path, found!.params, right);
    if (!right.byRecord) return { key: '', what: path, ...show };
    const byRecord = rights.filter((other) => other.byRecord);
    return { key: caller?.uid ?? 'guest', what: path, allows: ({ data }) => byRecord.some(holds([data])), ...show };
  }

  private viewCollection(caller: Caller | null, spec: QuerySpec, asked: string[]): Seen {
    const found = this.row([...spec.collection.split('/'), undefined]);
    const rights = found?.row.read ?? [];
    if (!found) throw refusal(caller, 'read', spec.collection, rights);
    const situation = this.situation(caller, found.params, [known(spec)]);
    const right = rights.find(
      (other) => other.holds(situation) && (!other.fields || asked.every((field) => other.fields?.includes(field))),
    );
    if (right?.part) return this.inParts(caller, spec, found.params, right);
    if (right) return right.fields ? this.onlyFields(spec, right.fields) : { key: '', what: spec };
    const picking = rights.find(({ picks }) => picks);
    if (picking) {
      const one = (path: string) => ({ ...situation, params: this.row(path.split('/'))!.params });
      return { key: caller?.uid ?? 'guest', what: spec, allows: ({ path, data }) => picking.holds({ ...one(path), records: [data] }) };
    }
    const narrow = caller && rights.find((other) => other.narrow)?.narrow?.(caller.uid);
    if (!narrow) throw refusal(caller, 'read', spec.collection, rights);
    return { key: '', what: { ...spec, where: [...spec.where, narrow] } };
  }

  /** In a collection group each document is checked by its own row in the table. */
  private viewGroup(caller: Caller | null, spec: QuerySpec): Seen {
    this.expectSome(caller, spec.collection);
    const asked = this.situation(caller, {}, []);
    const named = known(spec);
    const partOf = ({ path, data }: Entry): Data | null => {
      const found = this.row(path.split('/'));
      for (const right of found?.row.read ?? []) {
        if (right.fields || (right.part && !right.inGroups)) continue;
        const withId = (id: unknown) => ({ ...asked, params: { ...found!.params, [found!.row.last]: id as string | undefined } });
        const asks = right.byQuery
          ? { ...withId(named['id']), records: [named] }
          : { ...asked, params: found!.params, records: right.byRecord ? [data] : [] };
        if (right.holds(asks)) return right.part ? right.part({ ...withId(undefined), records: [data] }) : data;
      }
      return null;
    };
    const key = encode(caller);
    if (!this.named(spec.collection).some(({ read }) => read.some(({ inGroups }) => inGroups)))
      return { key, what: spec, allows: (entry) => !!partOf(entry) };
    const groups = asked.groups();
    const empties = this.named(spec.collection).flatMap(({ read }) => read.flatMap((right) => right.empties ?? []));
    return { key: `${key} ${this.turn} ${groups.join('/')}`, groups, ...this.partly(spec, partOf, empties) };
  }

  /** Throws when the caller can't see any document of such a group. */
  private expectSome(caller: Caller | null, name: string) {
    const named = this.named(name);
    // Rows such as `users/{uid}/{collection}/{id}` fit any name. For guests they count only if no row has this name.
    const open = caller || named.length === 0 ? this.all().filter(({ segments }) => segments.at(-2)?.startsWith('{')) : [];
    const possible = [...named, ...open].flatMap(({ read, segments }) => {
      const params = segments.includes('{uid}') ? { uid: caller?.uid } : {};
      return read
        .filter(({ fields, part, inGroups }) => !fields && (!part || inGroups))
        .map((right) => ({ right, situation: this.situation(caller, params, []) }));
    });
    if (!possible.some(({ right, situation }) => right.holds(situation))) {
      throw refusal(
        caller,
        'read',
        name,
        possible.map(({ right }) => right),
      );
    }
  }

  private all = () => [...this.rows.values()].flat();
  private named = (collection: string) => this.all().filter(({ segments }) => segments.at(-2) === collection);

  private onlyFields(what: Followable, fields: readonly string[]): Seen {
    return {
      key: `only ${fields.join()}`,
      what,
      show: ({ path, data }) => encode(Object.fromEntries(Object.entries(this.masked(path, data)).filter(([key]) => fields.includes(key)))),
    };
  }

  private inParts(caller: Caller | null, what: Followable, params: Situation['params'], right: Right): Seen {
    const asked = this.situation(caller, params, []);
    return {
      key: `${this.turn} ${right.asOf?.(asked)}`,
      ...(right.inGroups && { groups: asked.groups() }),
      ...this.partly(what, ({ data }) => right.part!({ ...asked, records: [data] }), right.empties),
    };
  }

  /**
   * A query is checked against the visible part, too. What is sorted or compared by size has to be seen as it is stored: otherwise the
   * place of a record among others would tell what is hidden, letter by letter.
   */
  private partly(
    what: Followable,
    partOf: (entry: Entry) => Data | null,
    empties: readonly string[] = [],
  ): Required<Pick<Seen, 'what' | 'allows' | 'show'>> {
    const rules = typeof what === 'string' ? null : queryRules(what);
    const asked = typeof what === 'string' ? [] : [...what.order, ...what.where];
    const isForWhole = asked.some(({ field }) => empties.includes(keysOf(field)[0]!));
    const fields = asked.filter((one) => !('op' in one && finding.has(one.op))).map(({ field }) => keysOf(field));
    return {
      what,
      allows: (entry) => {
        const data = partOf(entry);
        if (!data || !rules) return !!data;
        if (isForWhole && data !== entry.data) return false;
        const seen = { path: entry.path, id: entry.id, data };
        return (data === entry.data || fields.every((keys) => isSame(valueAt(entry, keys), valueAt(seen, keys)))) && rules.matches(seen);
      },
      show(record) {
        const data = partOf(record);
        return data === record.data ? record.text : encode(data ?? {});
      },
    };
  }

  private masked(path: string, data: Data): Data {
    const { field, of } = this.secretOf(path) ?? {};
    return field && data[field] && (of?.(data) ?? true) ? { ...data, [field]: secretIsSet } : data;
  }

  private secretOf(path: string): Secret | undefined {
    const segments = path.split('/');
    return this.secrets.find((secret) => match(secret.segments, segments));
  }

  private row(segments: (string | undefined)[]) {
    for (const row of this.rows.get(segments.length) ?? []) {
      const params = match(row.segments, segments);
      if (params) return { row, params };
    }
    return null;
  }

  private situation(caller: Caller | null, params: Situation['params'], records: Data[]): Situation {
    let groups: string[] | undefined;
    return {
      caller,
      params,
      records,
      read: (path) => this.documents.read(path),
      groups: () => (groups ??= caller ? groupsOf(this.documents, caller.uid) : []),
    };
  }
}

/** Conditions for which somebody has to know the value. */
const finding = new Set<Operator>(['==', 'array-contains', 'array-contains-any']);

const isSame = (one: unknown, other: unknown) =>
  one === other || (one !== undefined && other !== undefined && compareValues(one, other) === 0);

/** Leaves out the fields that the query doesn't want (`without`). */
const leaner = (seen: Seen, without: string[]): Seen => ({
  ...seen,
  show(record) {
    const data = seen.show ? (decode(seen.show(record)) as Data) : record.data;
    return encode(leaveOut(data, without));
  },
});

/** Values that every result of the query has. */
function known({ where }: QuerySpec): Data {
  const name = (field: FieldPath) => keysOf(field).join('.');
  return Object.fromEntries(
    where.flatMap(({ field, op, value }) => {
      if (op === '==') return [[name(field), value]];
      return op === 'array-contains' ? [[name(field), [value]]] : [];
    }),
  );
}

function refusal(caller: Caller | null, verb: string, path: string, rights: Right[]): DocumentError {
  const who = rights.some(({ says }) => says !== nobody.says)
    ? `Only ${[...new Set(rights.map(({ says }) => says))].join(' or ')}`
    : 'Nobody';
  return new DocumentError('denied', `${who} may ${verb} "${path}".${caller ? '' : ' Sign in first.'}`);
}
