import type { Data } from '#domain/documents';
import type { Business } from '../business.ts';
import { changeDataOnce } from '../data-change.ts';
import { locationOf } from '../locations/location-of.ts';

const kind = 'earlier records that no list finds';

/** What stands for a field that a record lacks. */
type Fill = (record: Data) => unknown;
const none: Fill = () => null;

/** Members and staff find records by these fields, and no query finds what lacks one. Earlier versions have stored some without. */
export async function findEarlierRecords(business: Business) {
  const { clock, documents, jobs } = business;
  const location: Fill = (record) => locationOf(documents, record);
  // The business's copies have the same fields as those of members
  const fields: Record<string, Record<string, Fill>> = {
    bookings: { startTime: ({ bookable, bookableItem }) => bookableItem?.startTime ?? bookable?.eventOptions?.startTime ?? null },
    orders: { time: none, location },
    subscriptions: { created: none, location },
    formSubmissions: { submissionTime: none, location },
    forms: { submissionTime: none },
    media: { time: none },
    sequenceCompletions: { start: ({ end }) => end ?? null },
    customerNotes: { addedBy: () => 'customer', addedAt: ({ date }) => date ?? null, index: none, archived: () => false },
  };
  /** Forms and pictures of the business have the same names as what members keep. */
  const isMeant = (path: string) => path.startsWith('users/') || !/^(forms|media)\//.test(path);

  jobs.handle(kind, async () => {
    for (const [collection, its] of Object.entries(fields)) {
      const all = { collection, group: true, where: [] };
      const paths = (await documents.seek({ ...all, order: [] })).filter(isMeant);
      for (const [field, fill] of Object.entries(its)) {
        const found = new Set(await documents.seek({ ...all, order: [{ field, direction: 'asc' }] }));
        for (const path of paths) {
          const record = !found.has(path) && documents.read(path);
          if (record) await documents.write([{ type: 'merge', path, data: { [field]: fill(record) } }]);
        }
      }
    }
  });
  await changeDataOnce(business, 'lists:earlier records', () => jobs.schedule({ kind, key: '', at: clock.now() }));
}
