import { signal } from '@angular/core';
import type { PersonRecord } from '#domain/user-records';

/** How long to wait after a lookup that failed. */
const pause = 5000;
/** How many people are asked for in one request. */
const atOnce = 500;

/**
 * Looks up names and photos by id, in batches and with a cache. Returns those who are known at once, in the same order, and updates when
 * others arrive: call it where signals are read. Deleted people are left out. Whoever is still on the screen in the next `period` is looked
 * up again, as names change.
 */
export function peopleById(lookUp: (uids: string[]) => Promise<PersonRecord[]>, period: () => number = () => 0) {
  const found = signal<ReadonlyMap<string, PersonRecord | null>>(new Map());
  /** In which period. */
  const asked = new Map<string, number>();
  const waiting: string[] = [];

  async function ask() {
    const uids = waiting.splice(0, atOnce);
    if (waiting.length > 0) void ask();
    try {
      const people = new Map((await lookUp(uids)).map((person) => [person.uid, person]));
      found.update((known) => new Map([...known, ...uids.map((uid) => [uid, people.get(uid) ?? null] as const)]));
    } catch (error) {
      console.warn(error);
      await new Promise((resolve) => setTimeout(resolve, pause));
      for (const uid of uids) asked.delete(uid);
      // Whoever is still interested asks again
      found.update((known) => new Map(known));
    }
  }

  return (uids: readonly string[]): PersonRecord[] => {
    const known = found();
    const now = period();
    for (const uid of uids) {
      if (asked.get(uid) === now) continue;
      asked.set(uid, now);
      // One request for all ids that are asked for in this turn.
      if (waiting.push(uid) === 1) queueMicrotask(() => void ask());
    }
    return uids.flatMap((uid) => known.get(uid) ?? []);
  };
}
