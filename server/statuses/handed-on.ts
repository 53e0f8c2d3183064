import { locationOfNews, newsMembership } from '#domain/location-news';
import { type LocationRecord, locationsPath } from '#domain/locations';
import { lastSegment } from '#domain/paths';
import { isStaff } from '#domain/roles';
import { roles } from '../accounts/loses-last-role.ts';
import type { Business } from '../business.ts';
import { changeDataOnce } from '../data-change.ts';
import { find } from '../documents/find.ts';
import { messageTo } from '../messages/member-message.ts';
import { listenersAt } from './tell-staff.ts';

const kind = 'news that nobody hears any more';
/** Deleting an account takes a moment, as its subscriptions end first. In milliseconds; each further look comes so many times later. */
const untilDeleted = 60_000;
const slower = 5;
const longest = 60 * 60_000;

/**
 * When the last of the staff who hear of what is new at a location leaves, whoever runs the business does from then on. Where people have
 * switched it off themselves, it stays off.
 */
export async function handOnNews(business: Business) {
  const { accounts, clock, documents, jobs, outbox } = business;

  const look = (location: string, wait = 0, leaving: string | null = null) =>
    jobs.schedule({ kind, key: location, at: new Date(clock.now().getTime() + wait), data: { location, wait, leaving } });

  const locationsIn = (memberships: readonly string[]) => new Set(memberships.flatMap((path) => locationOfNews(lastSegment(path)) ?? []));
  const heardBy = (uid: string) => locationsIn(documents.paths({ collection: `users/${uid}/groups`, where: [], order: [] }));

  documents.react(
    kind,
    roles,
    async ({ params }) => {
      for (const location of heardBy(params['uid']!)) await look(location);
    },
    ({ params, after }) => !after && isStaff([params['group']!]) && !isStaff(accounts.rolesOf(params['uid']!)),
  );

  // Afterwards nobody knows what they heard of
  accounts.beforeDelete(async (uid) => {
    if (isStaff(accounts.rolesOf(uid))) for (const location of heardBy(uid)) await look(location, untilDeleted, uid);
  });

  jobs.handle(kind, async ({ location: id, wait, leaving }) => {
    // Or the deletion has failed, and nobody leaves
    if (leaving && accounts.byId(leaving) && wait < longest) return look(id, wait * slower, leaving);
    const location = find(documents, locationsPath, id) as LocationRecord | null;
    if (!location || listenersAt(business, id).length) return;
    const managers = accounts.managers();
    const text =
      `You now hear of new orders, bookings and questions at ${location.name}, as nobody else does any more. ` +
      'You can switch that off under Locations.';
    await documents.write(
      managers.map((uid) => ({ type: 'set', path: `users/${uid}/groups/${newsMembership(id).id}`, data: newsMembership(id) })),
      () => {
        for (const uid of managers) {
          const message = messageTo(business, uid, text, '/location/manager');
          if (message) void outbox.send(message);
        }
      },
    );
  });

  await changeDataOnce(business, 'statuses:news that only former staff hear', async () => {
    const where = [{ field: 'type', op: '==' as const, value: 'notifications' }];
    const followed = await documents.seek({ collection: 'groups', group: true, where, order: [] });
    for (const location of locationsIn(followed)) await look(location);
  });
}
