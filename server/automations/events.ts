/** Domain events: one list of everything that happens to members. */

import { type Copied, copiesOf } from '#domain/copies';
import type { Data } from '#domain/documents';
import { formsPath, isSaved } from '#domain/forms/form';
import { segmentsPath } from '#domain/segments';
import { endsMerged } from '#domain/subscriptions';
import { supportPath } from '#domain/support';
import { textOf } from '#domain/encoding';
import type { Business, Change, Documents } from '../business.ts';
import { find } from '../documents/find.ts';
import { heldBySubscription } from '../segments/opened.ts';

/** What can happen to a member. */
type EventKind = 'user' | 'order' | 'booking' | 'subscription' | 'form' | 'support' | 'segment';

/** One change of one copy of a record, whoever has made it. */
export interface Event extends Change {
  kind: EventKind;
  /** Null for a customer without an account. */
  uid: string | null;
}

const appears = ({ before, after }: Change) => !before && !!after;

const isChanged = ({ before, after }: Change, ...fields: string[]) =>
  fields.some((field) => textOf(before?.[field]) !== textOf(after?.[field]));

const minute = 60_000;

/** Whether somebody has left a segment because the first real card keys ended what they had tried. */
function wasOnlyTried(documents: Documents, { params, time }: Change): boolean {
  const where = [{ field: 'uid', op: '==' as const, value: params['uid'] }];
  return documents
    .query({ collection: 'subscriptions', where, order: [] })
    .filter(({ onlyTried, cancelledDate }) => onlyTried && Math.abs(time.getTime() - cancelledDate.getTime()) < minute)
    .some((record) => heldBySubscription(documents, { ...record, status: 'active' }).includes(params['group']!));
}

/** What members only save for themselves is nobody else's. */
const isSent = (change: Change, documents: Documents) =>
  appears(change) && !isSaved(find(documents, formsPath, change.after!['formId']) ?? change.after!['form'] ?? {});

interface Source {
  /** Unless it is called like that. */
  kind?: EventKind;
  pattern: string;
  copied?: Copied;
  isEvent(change: Change, documents: Documents): boolean;
}

const sources: Record<EventKind | 'walk-in form', Source> = {
  user: { pattern: 'users/{uid}', isEvent: appears },
  order: { pattern: 'orders/{id}', copied: 'orders', isEvent: appears },
  booking: {
    pattern: 'bookings/{id}',
    copied: 'bookings',
    // a deleted booking deletes its reminders
    isEvent: (change, documents) =>
      change.after ? isChanged(change, 'status', 'startTime', 'endTime') : !documents.read(`bookingsArchive/${change.params['id']}`),
  },
  subscription: {
    pattern: 'subscriptions/{id}',
    isEvent: (change) =>
      !!change.after && isChanged(change, 'status') && !change.after['onlyTried'] && !endsMerged(change.before, change.after),
  },
  // Forms without review are only stored there. Who has no account has no such copy.
  form: { pattern: 'users/{uid}/forms/{id}', isEvent: isSent },
  'walk-in form': {
    kind: 'form',
    pattern: 'formSubmissions/{id}',
    copied: 'formSubmissions',
    isEvent: (change, documents) => isSent(change, documents) && !change.after!['uid'],
  },
  support: { pattern: `${supportPath('{uid}')}/{id}`, isEvent: (change) => appears(change) && !change.after!['staff'] },
  segment: {
    pattern: 'users/{uid}/groups/{group}',
    isEvent: (change, documents) =>
      !change.before !== !change.after &&
      !!documents.read(`${segmentsPath}/${change.params['group']}`) &&
      !(change.before && wasOnlyTried(documents, change)),
  },
};

const returnedPath = (path: string) => `returned/${path.replace('/', '-')}`;

/**
 * Calls `happen` for each event. A handler may run twice, so its writes have to be repeatable. `isHeard` says whether anything waits for
 * new records.
 */
export function followEvents({ documents }: Pick<Business, 'documents'>, happen: (event: Event) => Promise<void>, isHeard: () => boolean) {
  for (const [name, { kind = name as EventKind, pattern, copied, isEvent }] of Object.entries(sources)) {
    const concerns = (change: Change) =>
      isEvent(change, documents) && !(appears(change) && ((kind !== 'user' && !isHeard()) || documents.read(returnedPath(change.path))));
    const tell = async (change: Change) => {
      const uid: string | null = change.params['uid'] ?? (change.after ?? change.before)?.['uid'] ?? null;
      // Ignore what is deleted together with an account.
      if (kind !== 'user' && uid && !documents.read(`users/${uid}`)) return;
      await happen({ ...change, kind, uid });
    };
    documents.react(`${name} event`, pattern, tell, concerns);

    if (!copied) continue;
    const { business, archive } = copiesOf(copied, { id: '{id}' });
    // A record from the archive is no new event.
    documents.guard(archive!, ({ params, after, write }) => {
      const path = business.replace('{id}', params['id']!);
      if (!after && documents.read(path)) write({ type: 'set', path: returnedPath(path), data: {} as Data });
    });
  }
}
