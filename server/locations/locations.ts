/*
 * Keeps one location marked as the default and moves records and people away from locations that
 * no longer exist. The guards act while a location is written: they refuse to remove the last one,
 * settle the mark and give the staff member who adds a location its news. Adding or deleting one
 * also schedules a job, and so does the start of the app. The jobs run later, so they read the
 * locations afresh instead of relying on what the guard saw, and they settle the default before
 * they move anything to it.
 */
import type { Owned } from '#domain/copies';
import type { Condition } from '#domain/documents';
import { locationOfNews, newsGroup, newsMembership } from '#domain/location-news';
import { defaultOf, locationsPath } from '#domain/locations';
import { lastSegment } from '#domain/paths';
import { isStaff } from '#domain/roles';
import { subscribablesPath } from '#domain/subscriptions';
import type { Business } from '../business.ts';
import { changeCopies } from '../documents/change-copies.ts';
import { find } from '../documents/find.ts';
import { refuse } from '../documents/guards.ts';
import { setUpLikeOthers } from './added.ts';
import { allLocations } from './location-of.ts';

/**
 * Both names tie a schedule call to its handler, so the two sides have to use the same constant.
 */
const kind = 'what waits at a deleted location';
const sold = 'memberships of a deleted location';

/** Staff find these by their location. People who have booked follow what they have booked. */
const queues = ['orders', 'formSubmissions', 'subscriptionPayments', 'subscriptions'] as const;

/** So many people are written together. */
const batchSize = 100;

/**
 * There is exactly one default location. What waits at a deleted one or at none goes there, and so does whoever belonged to a deleted one,
 * also what earlier versions have left.
 */
export async function addLocations({ clock, documents, jobs }: Business) {
  setUpLikeOthers(documents);
  // The key is empty because this job is about no single location: it looks for whatever points to
  // a missing one.
  const begin = () => jobs.schedule({ kind, key: '', at: clock.now() });

  documents.guard(`${locationsPath}/{id}`, ({ params, before, after }) => {
    // An empty list means that the one being deleted was the last, so nothing could take over its
    // records.
    if (!after && !allLocations(documents).length) refuse('This is your only location. Please edit it, or add another one first.');
    if (before && after) return;
    void begin();
    if (after) return;
    // The currency travels with the job because the record it stands in is gone when the job runs.
    const data = { id: params['id'], currency: before!['currency'] ?? null };
    void jobs.schedule({ kind: sold, key: params['id']!, at: clock.now(), data });
  });

  // Otherwise nobody hears of what happens there
  documents.guard(`${locationsPath}/{id}`, ({ params, before, after, caller, write }) => {
    // Edits, deletions and writes without a staff caller pass through here without a membership.
    if (before || !after || !caller?.uid || !isStaff(caller.roles)) return;
    const data = newsMembership(params['id']!);
    write({ type: 'set', path: `users/${caller.uid}/groups/${data.id}`, data });
  });

  documents.guardLast(`${locationsPath}/{id}`, ({ params, before, after, correct, write }) => {
    if (!after) return;
    const others = allLocations(documents).filter((one) => one.default && one.id !== params['id']);
    // Taking the mark off the only default puts it back, and a first location gets it unasked. An
    // edit of a location that was unmarked before leaves the choice to settleDefault.
    if (!after['default'] && !others.length && (!before || before['default'])) correct({ default: true });
    // Only a mark that is new clears the others, so saving the default again writes nothing more.
    if (after['default'] && !before?.['default'])
      write(...others.map(({ id }) => ({ type: 'merge' as const, path: `${locationsPath}/${id}`, data: { default: false } })));
  });

  /** Where most people belong, among those that are marked if there are any. */
  async function settleDefault() {
    const all = allLocations(documents);
    const marked = all.filter((one) => one.default);
    if (marked.length === 1 || !all.length) return;
    const sizes = new Map<string, number>();
    // With a and b marked, 3 people at a and 5 at b, b keeps the mark and a loses it. With none
    // marked, all locations compete.
    for (const { id } of marked.length ? marked : all) {
      const people = await documents.seek({ collection: 'users', where: [{ field: 'activeLocation', op: '==', value: id }], order: [] });
      sizes.set(id, people.length);
    }
    const most = Math.max(...sizes.values());
    // On a tie the first in the order of allLocations wins.
    const chosen = [...sizes.keys()].find((id) => sizes.get(id) === most);
    // Read again, since counting people took time. Only locations whose mark differs from the
    // outcome are written.
    const changed = allLocations(documents).filter((one) => !!one.default !== (one.id === chosen));
    await documents.write(changed.map(({ id }) => ({ type: 'merge', path: `${locationsPath}/${id}`, data: { default: id === chosen } })));
  }

  const seek = (collection: string, where: Condition[], group = false) => documents.seek({ collection, group, where, order: [] });
  /** As it is by now: while this searches, staff add locations and people choose them. */
  const stands = (id: unknown) => !!find(documents, locationsPath, id);

  async function moveQueues(ids: readonly string[], location: string) {
    for (const queue of queues) {
      // Records at existing locations are known from one search and needn't be read one by one.
      // The rest, also those without a location, are read and checked once more before they move.
      const placed = new Set(await seek(queue, [{ field: 'location', op: 'in', value: ids }]));
      for (const path of await seek(queue, [])) {
        const record = placed.has(path) ? null : documents.read(path);
        if (record && !stands(record['location'])) await documents.write(changeCopies(documents, queue, record as Owned, { location }));
      }
    }
  }

  async function movePeople(ids: readonly string[], location: string) {
    // Null is in the list so that people who have chosen no location aren't given one.
    const members = await seek('users', [{ field: 'activeLocation', op: 'not-in', value: [null, ...ids] }]);
    for (let at = 0; at < members.length; at += batchSize) {
      // Checked anew for each batch, as somebody may have chosen another location while earlier
      // ones were written. 250 people make batches of 100, 100 and 50.
      const left = members.slice(at, at + batchSize).filter((path) => {
        const chosen = documents.read(path)?.['activeLocation'];
        return chosen && !stands(chosen);
      });
      await documents.write(left.map((path) => ({ type: 'merge', path, data: { activeLocation: location } })));
    }
    for (const path of await seek('groups', [{ field: 'type', op: '==', value: 'notifications' }], true)) {
      const [old, membership] = [lastSegment(path), documents.read(path)];
      const place = locationOfNews(old);
      // Memberships that have gone meanwhile, that belong to no location's news or whose location
      // still stands remain as they are.
      if (!membership || place === null || stands(place)) continue;
      const id = newsGroup(location);
      const data = { ...membership, id, name: id };
      // The id is part of the path, so a membership moves by being set under the new id and
      // deleted under the old one, both in one write.
      await documents.write([
        { type: 'set', path: path.slice(0, -old.length) + id, data },
        { type: 'delete', path },
      ]);
    }
  }

  jobs.handle(kind, async () => {
    await settleDefault();
    const all = allLocations(documents);
    const location = defaultOf(all)?.id;
    if (!location) return;
    const ids = all.map(({ id }) => id);
    await moveQueues(ids, location);
    await movePeople(ids, location);
  });

  /** Their prices are in its currency. Where no other location has that, staff choose what becomes of them. */
  jobs.handle(sold, async ({ id, currency }) => {
    await settleDefault();
    const all = allLocations(documents);
    const same = all.filter((one) => one.currency === currency);
    const next = defaultOf(same);
    // Nothing moves if the location exists again by now, or if no other has its currency.
    if (!next || all.some((one) => one.id === id)) return;
    const left = documents.query({ collection: subscribablesPath, where: [{ field: 'availableAt', op: '==', value: id }], order: [] });
    await documents.write(
      left.map((one) => ({ type: 'merge', path: `${subscribablesPath}/${one['id']}`, data: { availableAt: next.id } })),
    );
  });

  // Comes last, when both handlers are in place.
  await begin();
}
