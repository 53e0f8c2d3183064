import { losesLastRole, roles } from '../accounts/loses-last-role.ts';
import type { Business } from '../business.ts';
import { changeDataOnce } from '../data-change.ts';
import { singleFlight } from '../single-flight.ts';

const unnamed = 'files that no record names';
const earlier = 'files of media that were deleted before';
const dismissed = 'files of staff who were dismissed before';
const hour = 60 * 60 * 1000;

/** What becomes of files when their medium, or the colleague who has uploaded them, is gone. */
export async function addMedia(business: Business) {
  await deleteWithMedia(business);
  await keepFilesOfStaff(business);
}

/** A file goes with its medium, or later, with the last page, form or message that shows it. */
async function deleteWithMedia(business: Business) {
  const { clock, db, documents, files, jobs } = business;
  await jobs.daily(unnamed, () => files.deleteReleased());
  const look = () => jobs.schedule({ kind: unnamed, key: '', at: clock.now() });
  for (const pattern of ['media/{id}', 'users/{uid}/media/{id}'])
    documents.react(
      `file of ${pattern}`,
      pattern,
      async ({ params, before }) => {
        // Members can name any file
        const isReleased = await files.release(String(before!['url']), params['uid'] ? `users/${params['uid']}/` : '');
        if (isReleased) await look();
      },
      ({ before, after }) => !after && !!before?.['url'],
    );

  // Media of members only: what staff have uploaded may be shown elsewhere, and counts for nobody
  jobs.handle(earlier, async ({ last }) => {
    await files.releaseEarlier(Number(last));
    await look();
  });
  await changeDataOnce(business, 'media:deleted before', () => {
    const last = db.prepare('SELECT max(id) AS last FROM files').get()!['last'] ?? 0;
    // What was uploaded just now gets its record yet
    return jobs.schedule({ kind: earlier, key: '', at: new Date(clock.now().getTime() + hour), data: { last } });
  });
}

/** What staff have put into records of others is the business's, as soon as they have no role any more. */
async function keepFilesOfStaff(business: Business) {
  const { accounts, clock, documents, files, jobs } = business;
  const once = singleFlight<void>();
  const leaving = new Set<string>();
  const keep = (uid: string) =>
    once(uid, async () => {
      await files.keepNamed(`users/${uid}/media`);
      leaving.delete(uid);
    });

  documents.react(
    'files of a dismissed colleague',
    roles,
    ({ params }) => keep(params['uid']!),
    (change) => {
      const hasLeft = losesLastRole(accounts, change);
      if (hasLeft) leaving.add(change.params['uid']!);
      return hasLeft;
    },
  );
  accounts.beforeDelete(async (uid) => {
    if (leaving.has(uid) || accounts.rolesOf(uid).length) await keep(uid);
  });

  // Who has been on the staff stands in the history of changes
  jobs.handle(dismissed, async () => {
    for (let last = ''; ;) {
      const where = [{ field: 'staffUid', op: '>' as const, value: last }];
      const order = [{ field: 'staffUid', direction: 'asc' as const }];
      const [next] = await documents.seek({ collection: 'trackedChanges', where, order, limit: 1 });
      if (!next) return;
      last = documents.read(next)?.['staffUid'] ?? last;
      if (accounts.byId(last) && !accounts.rolesOf(last).length) await keep(last);
    }
  });
  await changeDataOnce(business, 'media:of staff dismissed before', () => jobs.schedule({ kind: dismissed, key: '', at: clock.now() }));
}
