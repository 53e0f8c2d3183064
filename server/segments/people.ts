import type { Condition, Data } from '#domain/documents';
import { programsPath } from '#domain/rewards';
import type { Business } from '../business.ts';
import { inBatches } from '../in-batches.ts';

const uidIn = (path: string) => path.split('/')[1]!;
const day = 24 * 60 * 60 * 1000;

/** People by what they belong to and by what they have done, for reports and for messages. Each way gives their ids. */
export function findPeople({ clock, documents }: Pick<Business, 'clock' | 'documents'>) {
  const people = async (...where: Condition[]) => (await documents.seek({ collection: 'users', where, order: [] })).map(uidIn);

  /** What members keep in collections of this name. */
  const kept = async (name: string, ...where: Condition[]) =>
    (await documents.seek({ collection: name, group: true, where, order: [] })).filter((path) => path.startsWith('users/'));

  const whose = async (paths: readonly string[], fits: (record: Data) => boolean) => {
    const found: string[] = [];
    await inBatches(paths, (path) => {
      const record = documents.read(path);
      if (record && fits(record)) found.push(uidIn(path));
    });
    return found;
  };

  const daysAgo = (days: number) => new Date(clock.now().getTime() - days * day);

  return {
    everybody: () => people(),
    at: (location: string) => people({ field: 'activeLocation', op: '==', value: location }),
    inGroup: async (id: string | null) =>
      (await kept('groups', { field: 'id', op: '==', value: id })).filter((path) => path.endsWith(`/${id}`)).map(uidIn),
    /** Also who has never opened the app, as after an import. */
    async lastActiveBefore(days: number) {
      const active = new Set(await people({ field: 'lastActive', op: '>=', value: daysAgo(days) }));
      return (await people()).filter((uid) => !active.has(uid));
    },
    /** Who has never bought anything isn't among them. */
    lastPurchaseBefore: (days: number) => people({ field: 'lastPurchase', op: '<', value: daysAgo(days) }),
    engagedWith: async (page: string | null, seconds: number, since: Date | null) =>
      whose(
        await kept('contentEngagement', { field: 'id', op: '==', value: page }),
        ({ time, date }) => time > seconds && (!since || date > since),
      ),
    /** Who has never got a stamp has 0, while there is such a counter. */
    async withBalance(counter: string | null, lowest: number, highest: number) {
      const fits = (balance: number) => balance >= lowest && balance <= highest;
      const holders = await kept('rewards');
      if (!fits(0) || !counter || !documents.read(`${programsPath}/${counter}`)) {
        return whose(holders, ({ [counter!]: balance }) => fits(balance));
      }
      const others = new Set(await whose(holders, ({ [counter]: balance }) => !fits(balance ?? 0)));
      return (await people()).filter((uid) => !others.has(uid));
    },
    withCart: async () => [...new Set((await kept('cart')).map(uidIn))],
  };
}
