import type { QuerySpec } from '#domain/documents';
import { lastSegment } from '#domain/paths';
import { queryRules, type QueryRules } from '#domain/queries';
import { encode } from '#domain/values';
import type { Store } from './documents.ts';
import type { Changed, Stored } from './stored.ts';
import type { View } from './gate.ts';

/** Gets messages that are made once for everybody who follows the same. */
export type Follower = (message: Buffer, stream: Stream) => void;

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
  follow(view: View, follower: Follower): { stream: Stream; stop(): void } {
    // What happened before is part of the answer, not a change to it.
    this.store.commit();
    const key = streamKey(view);
    let stream = this.streams.get(key);
    if (!stream) {
      stream =
        typeof view.what === 'string' ? new DocumentStream(this.store, view, view.what) : new QueryStream(this.store, view, view.what);
      this.streams.set(key, stream);
      const others = this.byPlace.get(stream.place);
      if (others) others.add(stream);
      else this.byPlace.set(stream.place, new Set([stream]));
    }
    const followed = stream;
    followed.join(follower);
    return {
      stream: followed,
      stop: () => {
        if (!followed.leave(follower) || this.streams.get(key) !== followed) return;
        forgetAnswer(followed);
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
      try {
        const message = stream.update(its);
        if (message) stream.tell(message);
      } catch (error) {
        // One query that can't be worked out must not end the process for everybody.
        console.error(`What is followed at "${stream.place}" can't be updated:`, error);
      }
    }
  }
}

const groupPlace = (name: string) => `*/${name}`;

export const streamKey = ({ key, what }: View) => `${key} ${encode(what)}`;

export function recordList(records: Stored[], { show }: View): string {
  return `[${records.map((record) => `[${encode(record.path)},${show ? show(record) : record.text}]`).join()}]`;
}

/** The next one to ask for the same is often not far. The oldest answers go first, or a few clients could fill the memory. */
const answers = new Map<Stream, Buffer>();
const mostKept = 64 * 1024 * 1024;
let kept = 0;

function keepAnswer(stream: Stream, answer: Buffer) {
  answers.set(stream, answer);
  kept += answer.length;
  for (const oldest of answers.keys()) {
    if (kept <= mostKept) return;
    forgetAnswer(oldest);
  }
}

function forgetAnswer(stream: Stream) {
  kept -= answers.get(stream)?.length ?? 0;
  answers.delete(stream);
}

let streamCount = 0;

export abstract class Stream {
  readonly number = ++streamCount;
  /** Where a document has to change to concern this stream. */
  abstract readonly place: string;
  protected readonly store: Store;
  protected readonly view: View;
  /** Somebody who follows the same twice is told once. */
  private readonly followers = new Map<Follower, number>();

  constructor(store: Store, view: View) {
    this.store = store;
    this.view = view;
  }

  join(follower: Follower) {
    this.followers.set(follower, (this.followers.get(follower) ?? 0) + 1);
  }

  /** True when nobody is left. */
  leave(follower: Follower): boolean {
    const times = this.followers.get(follower) ?? 0;
    if (times > 1) this.followers.set(follower, times - 1);
    else this.followers.delete(follower);
    return this.followers.size === 0;
  }

  tell(message: Buffer) {
    for (const follower of [...this.followers.keys()]) follower(message, this);
  }

  /** All records of this moment. */
  answer(): Buffer {
    // Followers are told what is on disk, each change once.
    this.store.commit();
    const ready = answers.get(this);
    if (ready) return ready;
    const answer = Buffer.from(`{"stream":${this.number},"records":${recordList(this.load(), this.view)}}`);
    keepAnswer(this, answer);
    return answer;
  }

  update(changes: Changed[]): Buffer | null {
    const { put, drop } = this.difference(changes);
    if (put.length === 0 && drop.length === 0) return null;
    forgetAnswer(this);
    return Buffer.from(`{"stream":${this.number},"put":${recordList(put, this.view)},"drop":${encode(drop)}}`);
  }

  protected allows(record: Stored): boolean {
    return this.view.allows?.(record) ?? true;
  }

  protected abstract load(): Stored[];
  protected abstract difference(changes: Changed[]): { put: Stored[]; drop: string[] };
}

class DocumentStream extends Stream {
  readonly place: string;

  constructor(store: Store, view: View, path: string) {
    super(store, view);
    this.place = path;
  }

  protected load() {
    const found = this.store.find(this.place);
    return found && this.allows(found) ? [found] : [];
  }

  protected difference(changes: Changed[]) {
    const after = changes.at(-1)?.after;
    return after && this.allows(after) ? { put: [after], drop: [] } : { put: [], drop: [this.place] };
  }
}

class QueryStream extends Stream {
  readonly place: string;
  private readonly spec: QuerySpec;
  private readonly rules: QueryRules;
  /** With a limit: what the followers have, as one record's coming or going can bring or drop another. */
  private shown = new Map<string, number>();

  constructor(store: Store, view: View, spec: QuerySpec) {
    super(store, view);
    this.spec = spec;
    this.rules = queryRules(spec);
    this.place = spec.group ? groupPlace(spec.collection) : spec.collection;
  }

  protected load() {
    const records = this.store.search(this.spec, this.view.allows);
    if (this.spec.limit !== undefined) this.shown = new Map(records.map(({ path, version }) => [path, version]));
    return records;
  }

  protected difference(changes: Changed[]) {
    const matches = (record: Stored | null) => record !== null && this.allows(record) && this.rules.matches(record);
    const put = new Map<string, Stored>();
    const drop = new Set<string>();
    for (const { path, before, after } of changes) {
      const was = put.delete(path) || matches(before);
      if (after && matches(after)) {
        put.set(path, after);
        drop.delete(path);
      } else if (was) drop.add(path);
    }
    if (this.spec.limit === undefined || put.size + drop.size === 0) return { put: [...put.values()], drop: [...drop] };
    const shown = this.shown;
    const fresh = this.load().filter(({ path, version }) => shown.get(path) !== version);
    return { put: fresh, drop: [...shown.keys()].filter((path) => !this.shown.has(path)) };
  }
}
