import { losesLastRole, roles } from '../accounts/loses-last-role.ts';
import type { Business } from '../business.ts';
import { changeDataOnce } from '../data-change.ts';
import { singleFlight } from '../single-flight.ts';

const earlier = 'files of media that were deleted before';
const left = 'files of a colleague who has left';
const dismissed = 'files of staff who were dismissed before';
const hour = 60 * 60 * 1000;

/** What becomes of files when their medium, or the colleague who has uploaded them, is gone. */
export async function addMedia(business: Business) {
  await deleteWithMedia(business);
  await keepFilesOfStaff(business);
}

/** A file goes a month after its medium, or after the last page, form or message that has shown it. Its owner's room is free at once. */
async function deleteWithMedia(business: Business) {
  const { clock, db, documents, files, jobs } = business;
  await jobs.daily('files that no record names', () => files.deleteReleased());
  for (const pattern of ['media/{id}', 'users/{uid}/media/{id}'])
    documents.react(
      `file of ${pattern}`,
      pattern,
      // Members can name any file
      ({ params, before }) => files.release(String(before!['url']), params['uid'] ? `users/${params['uid']}/` : ''),
      ({ before, after }) => !after && !!before?.['url'],
    );

  jobs.handle(earlier, ({ last }) => files.releaseEarlier(Number(last)));
  await changeDataOnce(business, 'media:deleted before', () => {
    const last = db.prepare('SELECT max(id) AS last FROM files').get()!['last'] ?? 0;
    // What was uploaded just now gets its record yet
    return jobs.schedule({ kind: earlier, key: '', at: new Date(clock.now().getTime() + hour), data: { last } });
  });
}

/** What staff have put into records of others is the business's, as soon as they have no role any more. */
async function keepFilesOfStaff(business: Business) {
  const { accounts, clock, db, documents, files, jobs } = business;
  const once = singleFlight<void>();
  const leaving = new Set<string>();
  const keep = (uid: string) =>
    once(uid, async () => {
      await files.keepNamed(`users/${uid}/media`);
      leaving.delete(uid);
    });

  jobs.handle(left, ({ uid }) => keep(uid));
  documents.react(
    'files of a dismissed colleague',
    roles,
    ({ params: { uid } }) => jobs.schedule({ kind: left, key: uid!, at: clock.now(), data: { uid } }),
    (change) => {
      const hasLeft = losesLastRole(accounts, change);
      if (hasLeft) leaving.add(change.params['uid']!);
      return hasLeft;
    },
  );
  // Also after a restart in between
  const isAwaited = db.prepare('SELECT 1 FROM jobs WHERE (kind = ? AND key = ?) OR kind = ?');
  accounts.beforeDelete(async (uid) => {
    if (leaving.has(uid) || accounts.rolesOf(uid).length || isAwaited.get(left, uid, dismissed)) await keep(uid);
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
