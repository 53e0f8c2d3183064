import { type Outage, type WayOut, outagesPath } from '#domain/integrations';
import type { Business, Message } from '../business.ts';
import { isAtDoor, reasonIn } from './failures.ts';

const minute = 60_000;
/** In minutes. */
const longestPause = 10;

const names: Record<WayOut, string> = { email: 'Emails', sms: 'SMS' };

const isWatched = (kind: Message['kind']): kind is WayOut => kind in names;

/** Ways on which nothing leaves at present. Staff see them on their dashboard, and the log has a line. */
export function createOutages({ clock, documents }: Pick<Business, 'clock' | 'documents'>) {
  const read = (kind: Message['kind']) => (isWatched(kind) ? (documents.read(`${outagesPath}/${kind}`) as Outage | null) : null);

  return {
    isWatched,
    read,

    /** Nothing left this time. */
    async note(kind: WayOut, error: Error) {
      const reason = reasonIn(error);
      const now = clock.now();
      const known = read(kind);
      if (!known) console.error(`${names[kind]} don't leave. They are kept and tried again, for a day at most. The reason: ${reason}`);
      // Several that fail together are one try. A clock that was wrong may have set a time that never comes
      const isSameTry = !!known && now < known.next && known.next.getTime() <= now.getTime() + longestPause * minute;
      const tries = (known?.tries ?? 0) + (isSameTry ? 0 : 1);
      const next = isSameTry ? known.next : new Date(now.getTime() + Math.min(2 ** (tries - 1), longestPause) * minute);
      const outage: Outage = { id: kind, since: known?.since ?? now, reason, isAtDoor: isAtDoor(error), tries, next };
      await documents.write([{ type: 'set', path: `${outagesPath}/${kind}`, data: { ...outage } }]);
    },

    async end(kind: WayOut, says = `${names[kind]} leave again.`) {
      console.log(says);
      await documents.write([{ type: 'delete', path: `${outagesPath}/${kind}` }]);
    },
  };
}
