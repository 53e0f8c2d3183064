/** Pub/sub: one followed document or query, and everybody who gets its changes. */

import { encode } from '#domain/encoding';
import { toLog } from '../disk-errors.ts';
import { partOfMemory } from '../memory.ts';
import type { Store } from './documents.ts';
import type { View } from './access-check.ts';
import { recordList, type Changed, type Stored } from './stored.ts';

/** A subscriber. Messages are encoded once for all followers of a stream. */
export interface Follower {
  /** In whose name it follows, for fair turns. */
  who(): string;
  tell(message: Buffer, stream: Stream): void;
  /** The stream has ended, and this is why. */
  fail(error: unknown, stream: Stream): void;
}

/** Cache of full answers, for the next client that follows the same. The oldest are dropped first. */
const answers = new Map<Stream, Buffer>();
const mostKept = partOfMemory(1 / 32, 64 * 1024 * 1024);
let kept = 0;

function keepAnswer(stream: Stream, answer: Buffer) {
  forgetAnswer(stream);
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

/** A change with its place in the order of all. */
export interface Noted {
  change: Changed;
  place: number;
}

interface Difference {
  put: Iterable<Stored>;
  drop: Iterable<string>;
}

let streamCount = 0;

export abstract class Stream {
  readonly number = ++streamCount;
  /** Whether the first answer is known. */
  begun = false;
  onEnd = () => {};
  protected readonly store: Store;
  protected readonly view: View;
  /** Changes that haven't been sent yet, in lists that streams share. */
  protected noted: (readonly Noted[])[] = [];
  /** With how often each follows: a client that follows the same twice gets one message. */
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

  /** Who follows this alone, if nobody else does. */
  get only(): string | null {
    const people = new Set<string>();
    for (const follower of this.followers.keys()) if (people.add(follower.who()).size > 1) return null;
    return [...people][0] ?? null;
  }

  end() {
    this.onEnd();
    forgetAnswer(this);
  }

  note(changes: readonly Noted[]) {
    this.noted.push(changes);
  }

  /** One for each record, from what it was to what it is. */
  private takeChanges(): Changed[] {
    const changes = new Map<string, Changed>();
    for (const { change } of this.noted.flat().sort((a, b) => a.place - b.place)) {
      const earlier = changes.get(change.path);
      if (earlier) earlier.after = change.after;
      else changes.set(change.path, { ...change });
    }
    this.noted = [];
    return [...changes.values()];
  }

  /** All records of this moment, or null if a search takes longer. */
  answer(): Buffer | null {
    this.catchUp();
    const ready = answers.get(this);
    if (ready) return ready;
    const records = this.load();
    if (!records) return null;
    this.begun = true;
    const answer = Buffer.from(`${this.head}${recordList(records, this.view)}}`);
    this.keep(answer);
    return answer;
  }

  /** Sends the changes since the last message. */
  catchUp() {
    if (this.noted.length === 0 || !this.begun) return;
    // Followers may only see what is on disk.
    this.store.commit();
    const changes = this.takeChanges();
    try {
      const difference = this.difference(changes);
      const [put, drop] = [[...(difference?.put ?? [])], [...(difference?.drop ?? [])]];
      if (put.length + drop.length === 0) return;
      forgetAnswer(this);
      this.tell(Buffer.from(`{"stream":${this.number},"put":${recordList(put, this.view)},"drop":${encode(drop)}}`));
    } catch (error) {
      // An error in one query must not end the process.
      console.error(`What is followed at "${encode(this.view.what)}" can't be updated:`, toLog(error));
    }
  }

  protected keep(answer: Buffer) {
    keepAnswer(this, answer);
  }

  protected get head() {
    return `{"stream":${this.number},"records":`;
  }

  protected tell(message: Buffer) {
    for (const follower of [...this.followers.keys()]) follower.tell(message, this);
  }

  protected fail(error: unknown) {
    for (const follower of [...this.followers.keys()]) follower.fail(error, this);
  }

  protected allows(record: Stored): boolean {
    return this.view.allows?.(record) ?? true;
  }

  protected abstract load(): Stored[] | null;
  /** Null when the whole query has to run again. */
  protected abstract difference(changes: Changed[]): Difference | null;
}

export class DocumentStream extends Stream {
  private readonly path: string;

  constructor(store: Store, view: View, path: string) {
    super(store, view);
    this.path = path;
  }

  protected load() {
    const found = this.store.find(this.path);
    return found && this.allows(found) ? [found] : [];
  }

  protected difference(changes: Changed[]) {
    const { before, after } = changes.at(-1) ?? {};
    const { allows, show } = this.view;
    // Only fields have changed that these followers don't see.
    if (!allows && show && before && after && show(before) === show(after)) return { put: [], drop: [] };
    return after && this.allows(after) ? { put: [after], drop: [] } : { put: [], drop: [this.path] };
  }
}
