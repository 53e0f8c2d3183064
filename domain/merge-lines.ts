/** Three-way merge of texts, line by line, as version control does it. */

import { diffArrays } from 'diff';

/** Limits, so that a merge can't block the backend. */
const most = { lines: 20_000, changes: 2_000 };

/** New `lines` in place of the lines `from` to `to`. */
interface Change {
  /**
   * Counted in lines of the text as it was read. An insertion has `from` equal to `to`.
   */
  from: number;
  /**
   * The first line behind the change, as `slice` takes it.
   */
  to: number;
  lines: string[];
  isMine: boolean;
}

type JoinLists = (read: string[], mine: string[], stored: string[]) => string[];

/** Merges two edits of one text. `joinLists` decides where they overlap. */
export function mergedLines(read: string, mine: string, stored: string, joinLists: JoinLists): string {
  const lines = read.split('\n');
  const [own, theirs] = [changes(lines, mine, true), changes(lines, stored, false)];
  // Past a limit there is nothing to compare, and this edit stands whole.
  if (!own || !theirs) return mine;

  const result: string[] = [];
  let at = 0;
  for (const place of meeting([...own, ...theirs])) {
    const from = place[0]!.from;
    const to = Math.max(...place.map((change) => change.to));
    const made = (isMine: boolean) => {
      const its = place.filter((change) => change.isMine === isMine);
      // Null means that this side left the place alone. An empty list means that it took the lines
      // out, which counts as a change.
      return its.length ? applied(lines, its, from, to) : null;
    };
    const [here, there] = [made(true), made(false)];
    result.push(...lines.slice(at, from), ...(here && there ? joinLists(lines.slice(from, to), here, there) : (here ?? there!)));
    at = to;
  }
  return [...result, ...lines.slice(at)].join('\n');
}

function changes(read: string[], text: string, isMine: boolean): Change[] | null {
  const now = text.split('\n');
  if (Math.max(read.length, now.length) > most.lines) return null;
  const parts = diffArrays(read, now, { maxEditLength: most.changes });
  if (!parts) return null;
  const found: Change[] = [];
  let at = 0;
  let open: Change | null = null;
  for (const { value, added, removed } of parts) {
    // Only an unchanged part ends a change, so a removal and an addition side by side become one.
    if (!added && !removed) open = null;
    else if (!open) found.push((open = { from: at, to: at, lines: [], isMine }));
    if (added) open!.lines.push(...value);
    else at += value.length;
    if (removed) open!.to = at;
  }
  return found;
}

/** Groups of changes that overlap or touch. */
function meeting(all: Change[]): Change[][] {
  const places: Change[][] = [];
  let end = -1;
  for (const change of all.sort((a, b) => a.from - b.from || a.to - b.to)) {
    if (change.from <= end) places.at(-1)!.push(change);
    else places.push([change]);
    // A long change may reach beyond later ones, so the furthest end counts.
    end = Math.max(end, change.to);
  }
  return places;
}

/**
 * The other side's changes may make the place wider than `its`, so untouched lines before, between
 * and behind them are filled in. The changes have to come in rising order.
 */
function applied(lines: string[], its: Change[], from: number, to: number): string[] {
  const result: string[] = [];
  let at = from;
  for (const change of its) {
    result.push(...lines.slice(at, change.from), ...change.lines);
    at = change.to;
  }
  return [...result, ...lines.slice(at, to)];
}
