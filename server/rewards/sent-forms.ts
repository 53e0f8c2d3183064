import { isStaff } from '#domain/roles';
import type { Business } from '../business.ts';
import { groupsOf } from '../documents/groups-of.ts';
import { earnedPath } from '../segments/opened.ts';
import { earningKinds, isOpenFor } from './earning-records.ts';
import { type Give, freshFor } from './earnings.ts';

/** The beginning of a form's name in `earned`. */
const named = 'forms-';

const timeOf = (value: unknown): number | null => (value instanceof Date ? value.getTime() : null);

/** What comes with a form follows as soon as its member has stored it: the app that has sent it may be gone right after. */
export function followSentForms({ documents }: Business, give: Give, slowDown: (key: string) => void) {
  documents.guardLast('users/{uid}/forms/{id}', ({ params, before, after, caller, time, write }) => {
    const [uid, sentAt] = [params['uid']!, timeOf(after?.['submissionTime'])];
    if (!after || caller?.uid !== uid || !sentAt || sentAt === timeOf(before?.['submissionTime'])) return;
    // staff may bring back one of their own
    const isSent = isStaff(caller.roles)
      ? time.getTime() - sentAt < freshFor
      : isOpenFor(documents, groupsOf(documents, uid), 'forms', after);
    if (isSent) write({ type: 'merge', path: `${earnedPath(uid)}/${named}${params['id']}`, data: { due: sentAt } });
  });

  documents.react(
    'what sent forms earn',
    `${earnedPath('{uid}')}/{id}`,
    async ({ params }) => {
      const [uid, id] = [params['uid']!, params['id']!.slice(named.length)];
      const record = documents.read(earningKinds['forms']!.path(uid, id));
      const may = () => {
        slowDown(`${uid} forms`);
        return true;
      };
      if (record) await give(uid, 'forms', record, may, false);
    },
    ({ before, after }) => !!after?.['due'] && after['due'] !== before?.['due'],
  );
}
