import { signal } from '@angular/core';
import type { PersonRecord } from '#domain/user-records';

/** How long to wait after a lookup that failed. */
const pause = 5000;

/**
 * Gives names and photos to lists that hold only ids, each looked up once. It answers at once with those who are known,
 * in the same order, and again when the others are: call it where signals are read. Whoever is gone is left out.
 */
export function peopleById(lookUp: (uids: string[]) => Promise<PersonRecord[]>) {
  const found = signal<ReadonlyMap<string, PersonRecord | null>>(new Map());
  const asked = new Set<string>();
  let waiting: string[] = [];

  async function ask() {
    const uids = waiting;
    waiting = [];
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
    for (const uid of uids) {
      if (asked.has(uid)) continue;
      asked.add(uid);
      // One request for all lists that are drawn together
      if (waiting.push(uid) === 1) queueMicrotask(() => void ask());
    }
    return uids.flatMap((uid) => known.get(uid) ?? []);
  };
}
