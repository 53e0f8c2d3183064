/*
 * Lets staff merge one record into another and bring it back later, and tells them beforehand what
 * depends on a record. Guards on the collections of all kinds do the quick part inside the write:
 * they turn `mergedFrom` into a note at `mergedPath`, or use up that note when a record with its
 * id is created again. The slow part is a job planned by the guard, which moves things over, takes
 * them back or forgets what was moved. The `moved` entries written along the way link these runs,
 * as the way back is taken from them. Two staff functions only read, and answer with sentences.
 */
import { bookablesPath } from '#domain/bookables';
import { type Party, peopleAmong } from '#domain/capacity';
import { checkoutSettingsPath } from '#domain/checkout';
import { features } from '#domain/collections';
import { type Data, type Write, increment } from '#domain/documents';
import { encode, textOf } from '#domain/encoding';
import { isObjectPath } from '#domain/forms/scopes';
import { newsPath } from '#domain/notifications';
import { lastSegment, splitPath } from '#domain/paths';
import { balancesPath, leaderboardPath, programsPath } from '#domain/rewards';
import { subscribablesPath } from '#domain/subscriptions';
import { capital } from '#domain/users';
import type { Business, Guarded } from '../business.ts';
import { find } from '../documents/find.ts';
import { refuse } from '../documents/guards.ts';
import { inBatches } from '../in-batches.ts';
import { stillOpen } from '../segments/opened.ts';
import { endedBy, toldOfBoth } from './both-paid.ts';
import { addEnds } from './ended.ts';
import { hanging, pointTo, staffTilesPath } from './hanging.ts';
import { type Held, type Kind, type Told, kinds } from './kinds.ts';
import { noteOfLeft, withoutLeft } from './left.ts';
import { keepLinksOpen } from './links.ts';
import { moved, movedBelow, movedPath } from './moved.ts';
import { asNoted, changed, gainedBy, part, withGained } from './parting.ts';
import { renaming } from './renamed.ts';
import { type MergedRecord, mergedPath, noteOfMerge, successorOf, successorsOf } from './successor.ts';
import { type Returned, wayBack } from './way-back.ts';

/**
 * Planned jobs carry this text as their kind, so after a rewording the old text needs a handler
 * too, like the second one registered below.
 */
const job = 'what hangs on a merged record';
const mostNamed = 4;
const inWords = new Intl.ListFormat('en');
/** Settings have no name of their own. */
const settingNames: Record<string, string> = {
  'theme/theme': 'the menus, header bars and rules of the home page',
  'profileSettings/profileSettings': 'the profile',
  [checkoutSettingsPath]: 'the checkout settings',
  [staffTilesPath]: 'the tiles of the dashboard',
};

/** A course and the product that sells it often have the same name. */
function named(path: string, record: Data, own: unknown): string {
  const name: unknown = record['name'] ?? record['title'] ?? record['heading'] ?? 'unnamed';
  // The kind of thing is only spelled out when the name equals that of the record being asked
  // about, since the quoted name alone would not tell the two apart.
  const feature = name === own && Object.values(features).find(({ items }) => items.path === splitPath(path).collection);
  return feature ? `the ${feature.singular.toLowerCase()} "${name}"` : `"${name}"`;
}

/**
 * Takes the second segment, `u1` in `users/u1/...`. Results of a search across groups have to pass
 * `isOfMember` first, or this would return some other id.
 */
const uidIn = (path: string) => path.split('/')[1]!;
const isOfMember = (path: string) => path.startsWith('users/');

/**
 * What hangs on a record goes along when staff merge it into another and delete it. `mergedFrom` in the other one tells of it. Every step
 * can be done again, so that it ends well whenever the process goes down. Before staff delete something, they hear what hangs on it.
 */
export function addMerging(business: Business) {
  const { clock, documents, functions, jobs } = business;

  const { all, built, changeAll } = hanging(documents);
  const goBack = wayBack(documents);

  function moveTo(merged: MergedRecord, path: string, record: Data, target: string): Write[] {
    // What already stands at the target wins: the source is dropped, and no `moved` entry is
    // written for it.
    if (documents.read(target)) return [{ type: 'delete', path }];
    return [{ type: 'set', path: target, data: record }, { type: 'delete', path }, moved(merged, 'inner', path, { target })];
  }

  async function moveHeld(merged: MergedRecord, held: Held, now: Data) {
    const { collection, group, field, list } = held;
    const paths = await all(collection, group, [{ field, op: list ? 'array-contains' : '==', value: merged.from }]);
    await changeAll(paths, (record, path) => {
      // A record that needs no change gets no `moved` entry either, so the entries name just what
      // this merge has touched.
      const writes = pointTo(held, path, record, merged.from, now);
      return writes.length ? [...writes, moved(merged, `held ${field}`, path)] : [];
    });
  }

  /** What somebody has on both is added up, and their place in the leaderboard goes by that. */
  async function movePoints(merged: MergedRecord, to: string) {
    const { from } = merged;
    const ranked = (await all(leaderboardPath(from))).map(lastSegment);
    const holders = (await all('rewards', true)).filter(isOfMember).map(uidIn);
    // Holders and ranked members overlap, and the set makes sure that nobody's points are handled
    // twice.
    await changeAll([...new Set([...holders, ...ranked])].map(balancesPath), (balances, path) => {
      const uid = uidIn(path);
      const points: number = balances[from] || 0;
      const [old, own] = [from, to].map((id) => `${leaderboardPath(id)}/${uid}`) as [string, string];
      // Both are read before the writes below change the answer, and are kept in the `moved`
      // entry.
      const [isRanked, isNew] = [documents.read(old) !== null, documents.read(own) === null];
      const entry = documents.read(own) ?? documents.read(old);
      // Once somebody's points are moved, the old balance is 0 and the old place is gone, so a
      // repeated run stops here instead of adding them again.
      if (!points && !isRanked) return [];
      // With 30 points on the old one and 20 on the new one, the balances become 0 and 50, and the
      // place in the new leaderboard gets 20 + 30 = 50. Somebody without a place in either
      // leaderboard gets none here.
      return [
        ...(points ? [{ type: 'merge' as const, path, data: { [from]: increment(-points), [to]: increment(points) } }] : []),
        ...(entry ? [{ type: 'set' as const, path: own, data: { ...entry, number: (balances[to] || 0) + points } }] : []),
        ...(isRanked ? [{ type: 'delete' as const, path: old }] : []),
        moved(merged, 'points', path, { points: increment(points), isRanked, isNew }),
      ];
    });
  }

  async function move(merged: MergedRecord) {
    const { collection, from, to } = merged;
    const kind = kinds.find(({ path }) => path === collection);
    // The target may have been merged onwards before this job runs, so everything below goes to
    // `id` and not to `to`.
    const id = successorOf(documents, collection, to);
    // When the old record exists again, its things stay with it and nothing is moved.
    if (!kind || documents.read(`${collection}/${from}`)) return;
    const now: Data = { ...documents.read(`${collection}/${id}`), id };

    // Whoever was let in by the one is let in by the other, before anything asks for that
    const keyed = await Promise.all(
      (kind.keyed ?? []).map(async ({ collection: name, more }) => {
        const paths = (await all(name, true, [{ field: 'id', op: '==', value: from }])).filter((path) => isOfMember(path));
        await changeAll(paths, (record, path) => {
          // Swaps the last segment: with `abc` merged into `de`, `users/u1/x/abc` leads to
          // `users/u1/x/de`. This relies on the document being named after the id that it holds.
          const target = path.slice(0, -from.length) + id;
          // An entry that the member already has for the other one is left as it is. On a repeated
          // run this is false even for entries the first run created, so the first `moved` entry
          // must not be overwritten.
          const isNew = !documents.read(target);
          const isGiven = stillOpen(documents, uidIn(path), [from]).length > 0;
          return [
            ...(isNew ? [{ type: 'set' as const, path: target, data: { ...record, ...more?.(now), id } }] : []),
            // a second try finds what the first one has made
            ...(documents.read(movedPath(merged, 'access', path))
              ? []
              : [moved(merged, 'access', path, { target, record, isNew, isGiven })]),
          ];
        });
        // The old entries are handed on rather than deleted here, so members keep both until
        // everything else has moved.
        return paths;
      }),
    );

    const rename = renaming(kind, from, { id, name: now[kind.name ?? ''] });
    await changeAll(await built(), (record, path) => {
      // A cheap test on the text spares most of the work. The id may also occur there by chance,
      // so the comparison after it decides.
      if (!encode(record).includes(from)) return [];
      const changes = Object.entries(rename(record)).filter(([field, value]) => textOf(value) !== textOf(record[field]));
      if (!changes.length) return [];
      // Keeps the former values of just the changed fields, which is what undoing the renaming
      // needs.
      const was = Object.fromEntries(changes.map(([field]) => [field, record[field]]));
      return [
        { type: 'update', path, changes: changes.map(([field, value]) => [[field], value]) },
        // what leads to itself goes on doing so
        ...(path === `${collection}/${id}` ? [] : [moved(merged, 'built', path, { was, name: now[kind.name ?? ''] ?? null })]),
      ];
    });

    for (const held of kind.held) await moveHeld(merged, held, now);
    if (collection === programsPath) await movePoints(merged, id);
    if (kind.collects) {
      // Here the id of the record is itself the name of collections, so they are searched for by
      // that name.
      await changeAll((await all(from, true)).filter(isObjectPath), (record, path) => {
        // For `a/b/old/x1` these are `old` and `x1`. Cutting both off leaves `a/b/`, and the
        // target becomes `a/b/new/x1`.
        const [name, its] = path.split('/').slice(-2) as [string, string];
        return moveTo(merged, path, record, `${path.slice(0, -`${name}/${its}`.length)}${id}/${its}`);
      });
    }
    const old = `${collection}/${from}`;
    // The rest of the path keeps its leading slash, so `c/old/sub/x` becomes `c/new/sub/x`.
    await changeAll(documents.below(old), (record, path) => moveTo(merged, path, record, `${collection}/${id}${path.slice(old.length)}`));
    // Has to stay last: a run that broke off earlier finds these entries again by their old id.
    await changeAll(keyed.flat(), (_, path) => [{ type: 'delete', path }]);
  }

  async function follow(merged: Returned) {
    const kind = kinds.find(({ path }) => path === merged.collection);
    // Forgetting deletes the entries about what was moved, while the moved things stay where they
    // are. Plans with `gone` lead back, and plain ones with only the ids are merges.
    if (merged.isForgotten) await changeAll(await all(movedBelow(merged)), (_, path) => [{ type: 'delete', path }]);
    else if (kind && merged.gone) await goBack(kind, merged);
    else await move(merged);
  }

  /** What is there again was never merged. If it was brought back, both are as they were, and the job brings its people. */
  function bringBack(kind: Kind, { params, after, correct, write }: Guarded) {
    const { path: collection } = kind;
    const from = params['id']!;
    const own = withoutLeft(documents, kind, after!, write);
    const note = documents.read(mergedPath(collection, from)) as MergedRecord | null;
    // Without a note there is nothing to bring back. A `broughtBack` sent along is cleared, since
    // `isOnTheWay` would otherwise keep staff from deleting the record.
    if (!note) return correct(changed(after!, after!['broughtBack'] ? { ...own, broughtBack: null } : own));
    // With the note gone the record counts as not merged, so it can be merged again later.
    write({ type: 'delete', path: mergedPath(collection, from) });
    const plan = (data: Partial<Returned>) =>
      void jobs.schedule({ kind: job, key: `${collection}/${from}`, at: clock.now(), data: { collection, from, to: note.to, ...data } });
    // Created again without asking for its people, it starts afresh, and the job only clears up.
    if (!after!['broughtBack']) return plan({ isForgotten: true });

    // Notes may lack `gained`, which then counts as nothing gained.
    const { gained = [], time } = asNoted(documents, kind, note);
    const passed = successorsOf(documents, collection, note.to);
    // With A merged into B and B into C, what A had is now with C, so A is parted from C.
    const to = passed.at(-1)!;
    const now = find(documents, collection, to);
    // Those on the way that no longer exist can't be corrected now, so a note keeps for each what
    // it had gained from this one.
    for (const id of passed) if (!find(documents, collection, id)) write(noteOfLeft(collection, id, { from, gained, back: own }));
    const { back, other, gone } = part(kind, gained, own, now ?? withGained(own, gained));
    correct(changed(after!, { ...(now ? back : own), broughtBack: to }));
    if (now)
      write({
        type: 'update',
        path: `${collection}/${to}`,
        changes: Object.entries(changed(now, other)).map(([field, value]) => [[field], value]),
      });
    plan({ gone, time });
  }

  /** Whether the job still brings people back to this one, or from here to another. */
  const isOnTheWay = (collection: string, { id, broughtBack }: Data): boolean =>
    !!broughtBack ||
    documents.paths({ collection, where: [{ field: 'broughtBack', op: '==', value: id }], order: [], limit: 1 }).length > 0;

  for (const kind of kinds) {
    const { path: collection } = kind;
    documents.guard(`${collection}/{id}`, (change) => {
      const { params, before, after, caller, correct, write, time } = change;
      if (!before && after) bringBack(kind, change);
      else if (!after && caller && isOnTheWay(collection, before!))
        refuse('What people have of this is still on its way back. Please try again in a minute.');
      // Whatever staff do with it meanwhile, as merging another one into it
      else if (after && caller && after['broughtBack'] !== before!['broughtBack']) correct({ broughtBack: before!['broughtBack'] ?? null });
      const from: unknown = after?.['mergedFrom'];
      if (typeof from !== 'string' || !from) return;
      // The field is a request and not a state, so it is cleared even where nothing gets merged
      // below.
      correct({ mergedFrom: null });
      const merged: MergedRecord = { collection, from, to: params['id']!, time, gained: gainedBy(kind, before, after!) };
      // A slash would make the id point to a deeper path. The old record must already read as
      // gone, otherwise this write merges nothing.
      if (from.includes('/') || from === merged.to || documents.read(`${collection}/${from}`)) return;
      // One note for each old id means that a record goes into one other only; a second merge
      // would overwrite where its things went.
      if (documents.read(mergedPath(collection, from))) refuse('Somebody has merged this with another one meanwhile.');
      write(noteOfMerge(merged));
      void jobs.schedule({ kind: job, key: `${collection}/${from}`, at: clock.now(), data: { collection, from, to: merged.to } });
    });
  }
  addEnds(business);
  keepLinksOpen(documents);

  // one after the other, since what has just come from one may go on to the next
  jobs.handle(job, (data) => follow(data as Returned), 1);
  // as versions of before have planned it
  jobs.handle('bookings of what was merged', ({ from, to }) => move({ collection: bookablesPath, from, to }), 1);

  functions.add({
    path: 'stripeExpressApp/records/held',
    who: 'staff',
    async run({ body }) {
      const [path, name] = [String(body['path']), String(body['name'] ?? 'this')];
      const id = lastSegment(path);
      // The whole path is compared, so one that isn't directly in the collection of a kind gets an
      // empty answer.
      const kind = kinds.find((one) => `${one.path}/${id}` === path);
      if (!kind) return { header: null, told: [], both: [] };
      const uses = await usesOf(kind, id);
      const held = await Promise.all(kind.tells.map((one) => tell(one, id, name)));
      // The uses are found first because `tellEmptied` leaves out those already told.
      const told = [...held, tellUses(name, uses), await tellEmptied(kind, id, name, uses)];
      const [from, into] = [id, body['into']].map((one) => find(documents, kind.path, one));
      const both = from && into && kind.path === subscribablesPath ? toldOfBoth(business, from, into) : [];
      return { header: kind.header ?? null, told: told.flat(), both };
    },
  });

  functions.add({
    path: 'stripeExpressApp/records/returning',
    who: 'staff',
    run: ({ body }) => tellReturning(String(body['path']), String(body['name'] ?? 'this')),
  });

  /** What staff read before they bring one back that was merged: what doesn't come along. */
  async function tellReturning(path: string, name: string): Promise<string[]> {
    const id = lastSegment(path);
    const kind = kinds.find((one) => `${one.path}/${id}` === path);
    const note = kind && (documents.read(mergedPath(kind.path, id)) as MergedRecord | null);
    if (!note) return [];
    const ended = kind.path === subscribablesPath ? endedBy(documents, id) : [];
    const told = ended.length ? [`${name} stays ended for ${inWords.format(ended)}, who had both.`] : [];
    // A note with a time ends the answer here; the rest concerns merges without one, where staff
    // are told what stays behind.
    if (note.time) return told;
    const to = successorOf(documents, kind.path, note.to);
    const other = `"${documents.read(`${kind.path}/${to}`)?.[kind.name!] ?? 'the other one'}"`;
    // dates and plans find their way by themselves
    const held = kind.sells ? [] : (await Promise.all(kind.tells.map((one) => tell(one, to, other)))).flat();
    // The search goes by the successor, since what hung on the old record now hangs there.
    const stays = [...held, ...tellUses(other, await usesOf(kind, to))].map(({ has }) => has);
    return [...told, ...(stays.length ? [`They were merged before the app was updated, so this stays with ${other}:`, ...stays] : [])];
  }

  /** What else staff have built that names it. */
  async function usesOf(kind: Kind, id: string, apartFrom = `${kind.path}/${id}`): Promise<Set<string>> {
    // This renaming is never written. A record that would come out different refers to the id,
    // which makes it a use.
    const rename = renaming(kind, id, { id: '' });
    const own: unknown = documents.read(`${kind.path}/${id}`)?.[kind.name!];
    // each location has tiles of its own
    const uses = new Set<string>();
    await inBatches(await built(), (path) => {
      const record = [`${kind.path}/${id}`, apartFrom].includes(path) ? null : documents.read(path);
      if (!record || !encode(record).includes(id) || textOf(rename(record)) === textOf(record)) return;
      // News that has been sent no longer counts as a use.
      if (path.startsWith(`${newsPath}/`) && record['status'] === 'sent') return;
      // A setting is looked up by its whole path first, then by its collection. Being a set,
      // `uses` holds places with the same wording once.
      uses.add(settingNames[path] ?? settingNames[splitPath(path).collection] ?? named(path, record, own));
    });
    return uses;
  }

  function tellUses(what: string, uses: ReadonlySet<string>) {
    if (!uses.size) return [];
    // Four uses are all named, while five become three names and "2 more places". So at least two
    // are left over whenever some are cut, and the plural fits.
    const shown = [...uses].slice(0, uses.size > mostNamed ? mostNamed - 1 : mostNamed);
    const all = uses.size > shown.length ? [...shown, `${uses.size - shown.length} more places`] : shown;
    return [{ has: `${capital(what)} is used in ${inWords.format(all)}.`, after: 'Look there when it is gone.' }];
  }

  /** With its last page a course is empty, and whatever leads there shows nothing. */
  async function tellEmptied({ path, within }: Kind, id: string, name: string, told: ReadonlySet<string>) {
    const around = within && kinds.find((one) => one.path === within.path);
    const of = around && find(documents, path, id)?.[within.field];
    if (typeof of !== 'string' || !of) return [];
    // The record itself is among the results, so two are enough to know that something else
    // remains.
    const beside = documents.paths({ collection: path, where: [{ field: within!.field, op: '==', value: of }], order: [], limit: 2 });
    if (beside.length > 1) return [];
    // The page about to go is left out as a place of use, as are the places that staff already
    // hear about for the page itself.
    const uses = (await usesOf(around!, of, `${path}/${id}`)).difference(told);
    const its = documents.read(`${around!.path}/${of}`)?.[around!.name!];
    return tellUses(`${name} is all that there is in ${its ? `"${its}"` : 'its collection'}, which`, uses);
  }

  async function heldBy({ collection, group, where, orWhere }: Kind['tells'][number], id: string): Promise<string[]> {
    const searches = [where(id, clock.now()), ...(orWhere ? [orWhere(id)] : [])];
    return (await Promise.all(searches.map((its) => all(collection(id), group, its)))).flat();
  }

  async function peopleIn(paths: readonly string[], partyOf: NonNullable<Told['party']>): Promise<number> {
    const parties: Party[] = [];
    await inBatches(paths, (path) => {
      // Records for which `partyOf` returns nothing are not counted.
      const party = partyOf(documents.read(path) ?? {}, clock.now());
      if (party) parties.push(party);
    });
    return peopleAmong(parties);
  }

  async function tell(held: Kind['tells'][number], id: string, name: string) {
    const { group, party, says, after } = held;
    const paths = await heldBy(held, id);
    // Counts people by their parties if the kind gives any, else distinct members for a group
    // search, else the records found. Three group results, two below `users/u1` and one below
    // `users/u2`, make 2 people.
    const count = party ? await peopleIn(paths, party) : group ? new Set(paths.filter(isOfMember).map(uidIn)).size : paths.length;
    if (!count) return [];
    const unit = group || party ? (count === 1 ? ' person' : ' people') : '';
    const [number, words] = [`${count}${unit}`, says[count === 1 ? 0 : 1]];
    // The name is passed as a function because `replace` would treat a `$&` in a plain string as a
    // pattern.
    return [{ has: `${number} ${words.replace('#', () => name)}.`, after }];
  }
}
