import type { QuerySpec } from '#domain/documents';
import type { Followable } from '#domain/messages';
import { lastSegment } from '#domain/paths';
import { queryRules, type QueryRules } from '#domain/queries';
import { encode } from '#domain/values';
import type { Changed, Store, Stored } from './documents.ts';

/** Gets messages that are made once for everybody who follows the same. */
export type Follower = (message: Buffer) => void;

/** What is followed in one database. Each query is worked out once, however many follow it. */
export class Live {
  private readonly store: Store;
  private readonly streams = new Map<string, Stream>();
  /** By the collection, the group or the document that can change them. */
  private readonly byPlace = new Map<string, Set<Stream>>();

  constructor(store: Store) {
    this.store = store;
    store.onCommit((changes) => this.update(changes));
  }

  /** The follower hears of changes from now on; the answer itself is the stream's `answer()`. */
  follow(what: Followable, follower: Follower): { stream: Stream; stop(): void } {
    // Followers are told what is on disk, each change once.
    this.store.commit();
    const key = encode(what);
    let stream = this.streams.get(key);
    if (!stream) {
      stream = typeof what === 'string' ? new DocumentStream(this.store, what) : new QueryStream(this.store, what);
      this.streams.set(key, stream);
      const others = this.byPlace.get(stream.place);
      if (others) others.add(stream);
      else this.byPlace.set(stream.place, new Set([stream]));
    }
    const followed = stream;
    followed.followers.add(follower);
    return {
      stream: followed,
      stop: () => {
        followed.followers.delete(follower);
        if (followed.followers.size > 0 || this.streams.get(key) !== followed) return;
        this.streams.delete(key);
        const others = this.byPlace.get(followed.place);
        others?.delete(followed);
        if (others?.size === 0) this.byPlace.delete(followed.place);
      },
    };
  }

  private update(changes: Changed[]) {
    const touched = new Map<Stream, Changed[]>();
    for (const change of changes) {
      for (const place of [change.path, change.collection, groupPlace(lastSegment(change.collection))]) {
        for (const stream of this.byPlace.get(place) ?? []) {
          const others = touched.get(stream);
          if (others) others.push(change);
          else touched.set(stream, [change]);
        }
      }
    }
    for (const [stream, its] of touched) {
      const message = stream.update(its);
      if (message) for (const follower of [...stream.followers]) follower(message);
    }
  }
}

const groupPlace = (name: string) => `*/${name}`;

let streamCount = 0;

export abstract class Stream {
  readonly number = ++streamCount;
  readonly followers = new Set<Follower>();
  /** Where a document has to change to concern this stream. */
  abstract readonly place: string;
  private kept: Buffer | null = null;

  /** All records of this moment. */
  answer(): Buffer {
    return (this.kept ??= Buffer.from(`{"stream":${this.number},"records":${list(this.load())}}`));
  }

  update(changes: Changed[]): Buffer | null {
    const { put, drop } = this.difference(changes);
    if (put.length === 0 && drop.length === 0) return null;
    this.kept = null;
    return Buffer.from(`{"stream":${this.number},"put":${list(put)},"drop":${encode(drop)}}`);
  }

  protected abstract load(): Stored[];
  protected abstract difference(changes: Changed[]): { put: Stored[]; drop: string[] };
}

const list = (records: Stored[]) => `[${records.map(({ path, text }) => `[${encode(path)},${text}]`).join()}]`;

class DocumentStream extends Stream {
  readonly place: string;
  private readonly store: Store;

  constructor(store: Store, path: string) {
    super();
    this.store = store;
    this.place = path;
  }

  protected load() {
    const found = this.store.find(this.place);
    return found ? [found] : [];
  }

  protected difference(changes: Changed[]) {
    const after = changes.at(-1)?.after;
    return after ? { put: [after], drop: [] } : { put: [], drop: [this.place] };
  }
}

class QueryStream extends Stream {
  readonly place: string;
  private readonly store: Store;
  private readonly spec: QuerySpec;
  private readonly rules: QueryRules;
  /** With a limit: what the followers have, as one record's coming or going can bring or drop another. */
  private shown = new Map<string, number>();

  constructor(store: Store, spec: QuerySpec) {
    super();
    this.store = store;
    this.spec = spec;
    this.rules = queryRules(spec);
    this.place = spec.group ? groupPlace(spec.collection) : spec.collection;
  }

  protected load() {
    const records = this.store.search(this.spec);
    if (this.spec.limit !== undefined) this.shown = new Map(records.map(({ path, version }) => [path, version]));
    return records;
  }

  protected difference(changes: Changed[]) {
    const put = new Map<string, Stored>();
    const drop = new Set<string>();
    for (const { path, before, after } of changes) {
      const was = put.has(path) || (before !== null && this.rules.matches(before));
      put.delete(path);
      if (after && this.rules.matches(after)) {
        put.set(path, after);
        drop.delete(path);
      } else if (was) drop.add(path);
    }
    if (this.spec.limit === undefined || put.size + drop.size === 0) return { put: [...put.values()], drop: [...drop] };
    const shown = this.shown;
    const now = this.load();
    const fresh = now.filter(({ path, version }) => shown.get(path) !== version);
    return { put: fresh, drop: [...shown.keys()].filter((path) => !this.shown.has(path)) };
  }
}
