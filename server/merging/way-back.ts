import { type Data, type Write, increment } from '#domain/documents';
import { weekLists } from '#domain/opening-hours';
import { balancesPath, leaderboardPath } from '#domain/rewards';
import { lastSegment } from '#domain/paths';
import type { Documents } from '../business.ts';
import { find } from '../documents/find.ts';
import { stillOpen } from '../segments/opened.ts';
import { fieldOf, hanging, pointTo } from './hanging.ts';
import type { Held, Kind } from './kinds.ts';
import { movedBelow } from './moved.ts';
import { renaming } from './renamed.ts';
import { type MergedRecord, successorOf } from './successor.ts';

/** A merged record that is there again. */
export interface Returned extends MergedRecord {
  /** It was brought back, and these are the dates or plans that the other one doesn't sell any more. */
  gone?: readonly string[];
  /** Something new has its id. */
  isForgotten?: boolean;
}

const uidIn = (path: string) => path.split('/')[1]!;

/**
 * What a merge has moved goes back, as far as it still names the other record. Each note goes with what it is about, so that this can
 * begin again at any time.
 */
export function wayBack(documents: Documents) {
  const { all, changeAll } = hanging(documents);

  return async function goBack(kind: Kind, merged: Returned) {
    const { collection, from, gone = [], time } = merged;
    const to = successorOf(documents, collection, merged.to);
    const back = documents.read(`${collection}/${from}`);
    const notes = movedBelow(merged);
    const forget = async () => changeAll(await all(notes), (_, path) => [{ type: 'delete', path }]);
    // deleted again, it was merged into nothing
    if (!back) return forget();

    const eachOf = async (step: string, undo: (note: Data) => Write[], isLast = true) =>
      changeAll(await all(notes, false, [{ field: 'step', op: '==', value: step }]), (note, path) => {
        const writes = undo(note);
        return isLast ? [...writes, { type: 'delete', path }] : writes;
      });

    const isNamed = kind.keyed?.some(({ more }) => more);
    // Whoever was let in by it is let in again, before anything asks for that
    const letIn = ({ path, target, record, isNew }: Data): Write[] => {
      const now = documents.read(target);
      if (!now || documents.read(path) || !find(documents, 'users', uidIn(path))) return [];
      // what they have done since counts for it, too
      return [{ type: 'set', path, data: { ...record, ...(isNew && !isNamed && now), id: from } }];
    };
    await eachOf('access', letIn, false);

    await eachOf('built', ({ path, was, name }) => {
      const read = renaming(kind, from, { id: to, name })(was);
      return documents.read(path) ? [{ type: 'edit', path, read, now: was, byPlace: weekLists }] : [];
    });

    for (const field of new Set(kind.held.map((held) => held.field))) {
      const held = kind.held.filter((one) => one.field === field);
      await eachOf(`held ${field}`, ({ path }) => {
        // it may have been archived since
        const places = [path, ...(path.startsWith('users/') ? [] : held.map((one) => `${one.collection}/${lastSegment(path)}`))];
        const place = places.find((one) => documents.read(one));
        return place ? pointTo(held[0]!, place, documents.read(place)!, to, back, true) : [];
      });
    }
    for (const held of kind.held) await followPart(held, back);

    await eachOf('points', ({ path, points, isRanked, isNew }) => pointsBack(uidIn(path), points, isRanked, isNew));

    await eachOf('inner', ({ path, target }) => {
      const record = documents.read(target);
      if (!record || documents.read(path)) return [];
      return [
        { type: 'set', path, data: record },
        { type: 'delete', path: target },
      ];
    });

    // Who pays for neither any more, or got in by the merge alone, leaves
    await eachOf('access', ({ path, target, isNew, isGiven }) => {
      const isOpen = (id: string) => stillOpen(documents, uidIn(path), [id]).length > 0;
      const leaves = [isGiven && !isOpen(from) ? path : [], isNew && !isOpen(to) ? target : []].flat() as string[];
      return leaves.filter((one) => documents.read(one)).map((one) => ({ type: 'delete', path: one }));
    });
    await forget();
    // From now on its places are counted again
    await changeAll([`${collection}/${from}`], (_, path) => [{ type: 'update', path, changes: [['broughtBack', null]] }]);

    /** Who has booked a date follows it, also since the merge. */
    async function followPart(held: Held, now: Data) {
      const { collection: name, group, field, part, made } = held;
      if (!part || !gone.length) return;
      const parts = new Set<unknown>(gone);
      const paths = await all(name, group, [{ field, op: '==', value: to }]);
      await changeAll(paths, (record, path) => {
        const isLater = made && !(time && (fieldOf(record, made) as Date) <= time);
        return parts.has(fieldOf(record, part)) && !isLater ? pointTo(held, path, record, to, now, true) : [];
      });
    }

    /** As much as is still there. */
    function pointsBack(uid: string, points: number, isRanked: boolean, isNew: boolean): Write[] {
      const balances = documents.read(balancesPath(uid));
      if (!balances) return [];
      const [own, its]: number[] = [balances[to] || 0, balances[from] || 0];
      const more = points > 0 ? Math.max(0, Math.min(points, own!)) : points;
      const [entry, old] = [to, from].map((id) => `${leaderboardPath(id)}/${uid}`) as [string, string];
      const ranked = documents.read(entry);
      const writes: Write[] = [{ type: 'merge', path: balancesPath(uid), data: { [to]: increment(-more), [from]: increment(more) } }];
      if (ranked && isRanked) writes.push({ type: 'set', path: old, data: { ...ranked, number: its! + more } });
      if (ranked && isNew && own === more) writes.push({ type: 'delete', path: entry });
      else if (ranked) writes.push({ type: 'merge', path: entry, data: { number: own! - more } });
      return writes;
    }
  };
}
