import { encode } from '#domain/encoding';
import { inBatches } from '../in-batches.ts';
import { charge } from '../turns.ts';
import type { Store } from './documents.ts';
import type { View } from './access-check.ts';
import { FollowerIndex } from './follower-index.ts';
import { QueryStream } from './query-stream.ts';
import type { Changed } from './stored.ts';
import { DocumentStream, type Follower, type Noted, type Stream } from './stream.ts';

/** Live queries (subscriptions): each distinct query is computed once, and its changes are sent to everybody who follows it. */
export class Live {
  private readonly store: Store;
  private readonly streams = new Map<string, Stream>();
  private readonly places = new FollowerIndex<Stream>();
  /** Streams with changes that haven't been sent yet. */
  private readonly due = new Set<Stream>();
  private working = false;
  /** How many changes there were. */
  private count = 0;

  constructor(store: Store) {
    this.store = store;
    store.onCommit((changes) => this.update(changes));
  }

  /** Returns the first answer, or null if it takes longer: then the follower gets it as a message. After that come the changes. */
  follow(view: View, follower: Follower): { stream: Stream; answer: Buffer | null; stop(): void } {
    // Everything written so far belongs to the first answer.
    this.store.commit();
    const key = streamKey(view);
    let stream = this.streams.get(key);
    let answer = stream?.answer() ?? null;
    // While an existing stream is searching again, a newcomer gets a stream of their own.
    if (!stream || (stream.begun && !answer)) {
      stream =
        typeof view.what === 'string' ? new DocumentStream(this.store, view, view.what) : new QueryStream(this.store, view, view.what);
      answer = stream.answer();
      stream.onEnd = this.places.add(stream, view.what);
      this.streams.set(key, stream);
    }
    const followed = stream;
    followed.join(follower);
    return {
      stream: followed,
      answer,
      stop: () => {
        if (!followed.leave(follower)) return;
        followed.end();
        this.due.delete(followed);
        if (this.streams.get(key) === followed) this.streams.delete(key);
      },
    };
  }

  private update(changes: Changed[]) {
    const noted = new Map<ReadonlySet<Stream>, Noted[]>();
    for (const change of changes) {
      const one = { change, place: ++this.count };
      for (const streams of this.places.concernedBy(change)) {
        const list = noted.get(streams);
        if (list) list.push(one);
        else noted.set(streams, [one]);
      }
    }
    for (const [streams, list] of noted) {
      for (const stream of streams) {
        stream.note(list);
        this.due.add(stream);
      }
    }
    void this.work();
  }

  private async work() {
    if (this.working) return;
    this.working = true;
    await inBatches(this.due, (stream) => {
      this.due.delete(stream);
      const { only } = stream;
      if (only === null) return stream.catchUp();
      const began = performance.now();
      stream.catchUp();
      // Counted twice, as it comes again with every change
      charge(only, 2 * (performance.now() - began));
    });
    this.working = false;
    if (this.due.size > 0) void this.work();
  }
}

export const streamKey = ({ key, what }: View) => `${key} ${encode(what)}`;
