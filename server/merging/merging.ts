import { bookablesPath } from '#domain/bookables';
import { type Party, peopleAmong } from '#domain/capacity';
import { checkoutSettingsPath } from '#domain/checkout';
import { type Data, type QuerySpec, type Write, increment } from '#domain/documents';
import { type WithElementId, withElementIds } from '#domain/element-ids';
import { encode, textOf } from '#domain/encoding';
import { isObjectPath } from '#domain/forms/scopes';
import { assetTypes } from '#domain/library/asset-types';
import { newsPath } from '#domain/notifications';
import { lastSegment, splitPath } from '#domain/paths';
import { balancesPath, leaderboardPath, programsPath } from '#domain/rewards';
import { isRolePath } from '#domain/roles';
import { subscribablesPath } from '#domain/subscriptions';
import type { Business, Change, Guarded } from '../business.ts';
import { find } from '../documents/find.ts';
import { inBatches } from '../in-batches.ts';
import { toldOfBoth } from './both-paid.ts';
import { type Held, type Kind, type Told, kinds } from './kinds.ts';
import { renaming } from './renamed.ts';
import { type MergedRecord, mergedPath, noteOfMerge, successorOf } from './successor.ts';

const job = 'what hangs on a merged record';
/** So many records are written together. */
const batchSize = 100;

const mostNamed = 4;
const inWords = new Intl.ListFormat('en');
const staffTilesPath = 'staffDisplay';
const capital = (text: string) => text.charAt(0).toUpperCase() + text.slice(1);
/** Settings have no name of their own. */
const settingNames: Record<string, string> = {
  'theme/theme': 'the menus, header bars and rules of the home page',
  'profileSettings/profileSettings': 'the profile',
  [checkoutSettingsPath]: 'the checkout settings',
  [staffTilesPath]: 'the tiles of the dashboard',
};

/** Each with its mark, also where it has been stored without one. */
const elementsOf = (record: Data | null, field: string) => withElementIds((record?.[field] ?? []) as Required<WithElementId>[]);

const uidIn = (path: string) => path.split('/')[1]!;
const isOfMember = (path: string) => path.startsWith('users/');

/**
 * What hangs on a record goes along when staff merge it into another and delete it. `mergedFrom` in the other one tells of it. Every step
 * can be done again, so that it ends well whenever the process goes down. Before staff delete something, they hear what hangs on it.
 */
export function addMerging(business: Business) {
  const { clock, documents, functions, jobs } = business;

  const all = (collection: string, group = false, where: QuerySpec['where'] = []) =>
    documents.seek({ collection, group, where, order: [] });

  /** Each of them changes by itself, from what it is by then. Roles don't: staff choose ids, so one may be named like a role. */
  async function changeAll(paths: readonly string[], change: (record: Data, path: string) => Write[]) {
    for (let at = 0; at < paths.length; at += batchSize) {
      const written: Promise<void>[] = [];
      const failures: unknown[] = [];
      await inBatches(paths.slice(at, at + batchSize), (path) => {
        const record = documents.read(path);
        const writes = record ? change(record, path) : [];
        const isLeft = !writes.length || writes.some((write) => isRolePath(write.path));
        if (!isLeft) written.push(documents.write(writes).catch((failure: unknown) => void failures.push(failure)));
      });
      await Promise.all(written);
      if (failures.length) throw failures[0];
    }
  }

  const moveTo = (path: string, record: Data, target: string): Write[] => [
    ...(documents.read(target) ? [] : [{ type: 'set' as const, path: target, data: record }]),
    { type: 'delete', path },
  ];

  async function moveHeld({ collection, group, field, list, more }: Held, from: string, now: Data) {
    const paths = await all(collection, group, [{ field, op: list ? 'array-contains' : '==', value: from }]);
    await changeAll(paths, (record, path) => {
      const named = list ? record[field].map((id: unknown) => (id === from ? now['id'] : id)) : now['id'];
      return [{ type: 'update', path, changes: Object.entries({ ...more?.(now, record, from), [field]: named }) }];
    });
  }

  /** What somebody has on both is added up, and their place in the leaderboard goes by that. */
  async function movePoints(from: string, to: string) {
    const ranked = (await all(leaderboardPath(from))).map(lastSegment);
    const holders = (await all('rewards', true)).filter(isOfMember).map(uidIn);
    await changeAll([...new Set([...holders, ...ranked])].map(balancesPath), (balances, path) => {
      const uid = uidIn(path);
      const moved: number = balances[from] || 0;
      const [old, own] = [from, to].map((id) => `${leaderboardPath(id)}/${uid}`) as [string, string];
      const entry = documents.read(own) ?? documents.read(old);
      if (!moved && !documents.read(old)) return [];
      return [
        ...(moved ? [{ type: 'merge' as const, path, data: { [from]: increment(-moved), [to]: increment(moved) } }] : []),
        ...(entry ? [{ type: 'set' as const, path: own, data: { ...entry, number: (balances[to] || 0) + moved } }] : []),
        ...(documents.read(old) ? [{ type: 'delete' as const, path: old }] : []),
      ];
    });
  }

  async function move({ collection, from, to }: MergedRecord) {
    const kind = kinds.find(({ path }) => path === collection);
    const id = successorOf(documents, collection, to);
    if (!kind || documents.read(`${collection}/${from}`)) return;
    const now: Data = { ...documents.read(`${collection}/${id}`), id };

    // Whoever was let in by the one is let in by the other, before anything asks for that
    const keyed = await Promise.all(
      (kind.keyed ?? []).map(async ({ collection: name, more }) => {
        const paths = (await all(name, true, [{ field: 'id', op: '==', value: from }])).filter((path) => isOfMember(path));
        await changeAll(paths, (record, path) => {
          const target = path.slice(0, -from.length) + id;
          return documents.read(target) ? [] : [{ type: 'set', path: target, data: { ...record, ...more?.(now), id } }];
        });
        return paths;
      }),
    );

    const rename = renaming(kind, from, { id, name: now[kind.name ?? ''] });
    await changeAll(await built(), (record, path) => {
      if (!encode(record).includes(from)) return [];
      const changes = Object.entries(rename(record)).filter(([field, value]) => textOf(value) !== textOf(record[field]));
      return changes.length ? [{ type: 'update', path, changes: changes.map(([field, value]) => [[field], value]) }] : [];
    });

    for (const held of kind.held) await moveHeld(held, from, now);
    if (collection === programsPath) await movePoints(from, id);
    if (kind.collects) {
      await changeAll((await all(from, true)).filter(isObjectPath), (record, path) => {
        const [name, its] = path.split('/').slice(-2) as [string, string];
        return moveTo(path, record, `${path.slice(0, -`${name}/${its}`.length)}${id}/${its}`);
      });
    }
    const old = `${collection}/${from}`;
    await changeAll(documents.below(old), (record, path) => moveTo(path, record, `${collection}/${id}${path.slice(old.length)}`));
    await changeAll(keyed.flat(), (_, path) => [{ type: 'delete', path }]);
  }

  /** Where whatever staff have built lies. */
  async function built(): Promise<string[]> {
    const [records, settings] = [assetTypes.filter(({ method }) => method === 'add'), assetTypes.filter(({ method }) => method !== 'add')];
    const collections = new Set([...records.map(({ path }) => path), newsPath, staffTilesPath].filter((path) => path && path !== 'media'));
    const found = await Promise.all([...collections].map((path) => all(path)));
    return [...found.flat(), ...new Set(settings.map(({ path }) => path).filter((path) => !path.includes('{')))];
  }

  /** What is there again was never merged. If it was brought back, the other one loses what it got by that. */
  function bringBack({ path: collection, gets }: Kind, { params, after, correct, write }: Guarded) {
    const path = mergedPath(collection, params['id']!);
    const note = documents.read(path) as MergedRecord | null;
    if (note) write({ type: 'delete', path });
    if (!after!['broughtBack']) return;
    correct({ broughtBack: null });
    const other = note?.got?.length ? find(documents, collection, successorOf(documents, collection, note.to)) : null;
    if (!other) return;
    const left = elementsOf(other, gets!).filter(({ listMark }) => !note!.got!.includes(listMark));
    write({ type: 'update', path: `${collection}/${other['id']}`, changes: [[[gets!], left]] });
  }

  for (const kind of kinds) {
    const { path: collection, ends, gets } = kind;
    documents.guard(`${collection}/{id}`, (change) => {
      const { params, before, after, correct, write } = change;
      if (!before && after) bringBack(kind, change);
      const from: unknown = after?.['mergedFrom'];
      if (typeof from !== 'string' || !from) return;
      correct({ mergedFrom: null });
      const merged: MergedRecord = { collection, from, to: params['id']! };
      if (from.includes('/') || from === merged.to || documents.read(`${collection}/${from}`)) return;
      if (gets) {
        const had = new Set(elementsOf(before, gets).map(({ listMark }) => listMark));
        merged.got = elementsOf(after, gets).flatMap(({ listMark }) => (had.has(listMark) ? [] : listMark));
      }
      write(noteOfMerge(merged));
      void jobs.schedule({ kind: job, key: `${collection}/${from}`, at: clock.now(), data: merged });
    });

    if (!ends) continue;
    const end = async ({ params }: Change) => {
      const id = params['id']!;
      if (successorOf(documents, collection, id) !== id) return;
      const paths = await all(ends.collection, true, [{ field: ends.field, op: '==', value: id }]);
      await changeAll(paths, ({ archived }, path) => (archived === false ? [ends.write(path)] : []));
    };
    documents.react(ends.reaction, `${collection}/{id}`, end, ({ after }) => !after);
  }

  // one after the other, since what has just come from one may go on to the next
  jobs.handle(job, (merged) => move(merged as MergedRecord), 1);
  // as versions of before have planned it
  jobs.handle('bookings of what was merged', ({ from, to }) => move({ collection: bookablesPath, from, to }), 1);

  functions.add({
    path: 'stripeExpressApp/records/held',
    who: 'staff',
    async run({ body }) {
      const [path, name] = [String(body['path']), String(body['name'] ?? 'this')];
      const id = lastSegment(path);
      const kind = kinds.find((one) => `${one.path}/${id}` === path);
      if (!kind) return { header: null, told: [], both: [] };
      const told = await Promise.all([...kind.tells.map((one) => tell(one, id, name)), tellUses(kind, id, name)]);
      const [from, into] = [id, body['into']].map((one) => find(documents, kind.path, one));
      const both = from && into && kind.path === subscribablesPath ? toldOfBoth(business, from, into) : [];
      return { header: kind.header ?? null, told: told.flat(), both };
    },
  });

  /** What else staff have built that names it. */
  async function tellUses(kind: Kind, id: string, name: string) {
    const rename = renaming(kind, id, { id: '' });
    // each location has tiles of its own
    const uses = new Set<string>();
    await inBatches(await built(), (path) => {
      const record = path === `${kind.path}/${id}` ? null : documents.read(path);
      if (!record || !encode(record).includes(id) || textOf(rename(record)) === textOf(record)) return;
      if (path.startsWith(`${newsPath}/`) && record['status'] === 'sent') return;
      uses.add(
        settingNames[path] ??
          settingNames[splitPath(path).collection] ??
          `"${record['name'] ?? record['title'] ?? record['heading'] ?? 'unnamed'}"`,
      );
    });
    if (!uses.size) return [];
    const shown = [...uses].slice(0, uses.size > mostNamed ? mostNamed - 1 : mostNamed);
    const all = uses.size > shown.length ? [...shown, `${uses.size - shown.length} more places`] : shown;
    return [{ has: `${capital(name)} is used in ${inWords.format(all)}.`, after: 'Look there when it is gone.' }];
  }

  async function heldBy({ collection, group, where, orWhere }: Kind['tells'][number], id: string): Promise<string[]> {
    const searches = [where(id, clock.now()), ...(orWhere ? [orWhere(id)] : [])];
    return (await Promise.all(searches.map((its) => all(collection(id), group, its)))).flat();
  }

  async function peopleIn(paths: readonly string[], partyOf: NonNullable<Told['party']>): Promise<number> {
    const parties: Party[] = [];
    await inBatches(paths, (path) => {
      const party = partyOf(documents.read(path) ?? {}, clock.now());
      if (party) parties.push(party);
    });
    return peopleAmong(parties);
  }

  async function tell(held: Kind['tells'][number], id: string, name: string) {
    const { group, party, says, after } = held;
    const paths = await heldBy(held, id);
    const count = party ? await peopleIn(paths, party) : group ? new Set(paths.filter(isOfMember).map(uidIn)).size : paths.length;
    if (!count) return [];
    const unit = group || party ? (count === 1 ? ' person' : ' people') : '';
    const [number, words] = [`${count}${unit}`, says[count === 1 ? 0 : 1]];
    return [{ has: `${number} ${words.replace('#', () => name)}.`, after }];
  }
}
