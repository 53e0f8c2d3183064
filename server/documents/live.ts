import { encode } from '#domain/encoding';
import { inBatches } from '../in-batches.ts';
import type { Store } from './documents.ts';
import type { View } from './access-check.ts';
import { FollowerIndex } from './follower-index.ts';
import { QueryStream } from './query-stream.ts';
import type { Changed } from './stored.ts';
import { DocumentStream, type Follower, type Stream } from './stream.ts';

/** What is followed in one database. Each query is worked out once, however many follow it. */
export class Live {
  private readonly store: Store;
  private readonly streams = new Map<string, Stream>();
  private readonly places = new FollowerIndex<Stream>();
  /** Those that have something to tell. */
  private readonly due = new Set<Stream>();
  private working = false;

  constructor(store: Store) {
    this.store = store;
    store.onCommit((changes) => this.update(changes));
  }

  /** The follower hears of changes after the answer; if there is none yet, it is told to them as soon as it is known. */
  follow(view: View, follower: Follower): { stream: Stream; answer: Buffer | null; stop(): void } {
    // What happened before is part of the answer, not a change to it.
    this.store.commit();
    const key = streamKey(view);
    let stream = this.streams.get(key);
    let answer = stream?.answer() ?? null;
    // While all of it is looked for again, those who have theirs already go on with it.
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
    for (const change of changes) {
      for (const stream of this.places.concernedBy(change)) {
        stream.note(change);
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
      stream.catchUp();
    });
    this.working = false;
    if (this.due.size > 0) void this.work();
  }
}

export const streamKey = ({ key, what }: View) => `${key} ${encode(what)}`;
