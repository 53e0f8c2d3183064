/** Somebody who waits for files: how often, and for which. */
export interface Opening {
  weight: number;
  files: ReadonlySet<string>;
}

/** How much longer people wait for one more file, as if it were so many bytes larger: a phone fetches six at a time, and asks for each. */
const request = 5000;

interface Part {
  files: string[];
  size: number;
  /** Who waits for it, by their places in the list. */
  by: Set<number>;
}

/**
 * The bundler makes a file of whatever the same pages need, which is hundreds of small ones, and a page waits for dozens of them. Says which to
 * put together: two parts are joined when that saves more requests than it adds bytes for those who need only one of them.
 */
export function together(sizes: ReadonlyMap<string, number>, needs: ReadonlyMap<string, string[]>, openings: Opening[]): string[][] {
  const partOf = new Map<string, Part>();
  for (const [file, size] of sizes) {
    const by = new Set(openings.keys().filter((n) => openings[n]!.files.has(file)));
    if (by.size) partOf.set(file, { files: [file], size, by });
  }
  const weigh = (by: Iterable<number>) => {
    let sum = 0;
    for (const n of by) sum += openings[n]!.weight;
    return sum;
  };
  /** The parts that come along with this one. */
  const along = (part: Part) => {
    const found = new Set([part]);
    for (const { files } of found) {
      for (const file of files) for (const next of needs.get(file) ?? []) if (partOf.has(next)) found.add(partOf.get(next)!);
    }
    found.delete(part);
    return found;
  };
  /** What those wait for longer who get `others` as well. */
  const added = (by: ReadonlySet<number>, others: ReadonlySet<Part>) => {
    let sum = 0;
    if (by.size) for (const other of others) sum += weigh(by.difference(other.by)) * (request + other.size);
    return sum;
  };
  const parts = () => [...new Set(partOf.values())].sort((a, b) => a.size - b.size);
  for (let before = Infinity; before > parts().length;) {
    before = parts().length;
    for (const part of parts()) {
      if (partOf.get(part.files[0]!) !== part) continue;
      let [best, most]: [Part | null, number] = [null, 0];
      for (const other of parts()) {
        if (other === part) continue;
        const [onlyPart, onlyOther] = [part.by.difference(other.by), other.by.difference(part.by)];
        let gain = request * weigh(part.by.intersection(other.by)) - weigh(onlyPart) * other.size - weigh(onlyOther) * part.size;
        if (gain > most) gain -= added(onlyPart, along(other)) + added(onlyOther, along(part));
        if (gain > most) [best, most] = [other, gain];
      }
      if (!best) continue;
      const by = part.by.union(best.by);
      for (const one of along(part).union(along(best))) for (const n of by) one.by.add(n);
      const joined = { files: [...part.files, ...best.files], size: part.size + best.size, by };
      for (const file of joined.files) partOf.set(file, joined);
    }
  }
  return parts().map(({ files }) => files);
}
