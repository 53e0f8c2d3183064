import type { Data } from '#domain/documents';
import { eachApart } from '#domain/each-apart';
import { type NotificationRecord, addressed, missingToGo, newNotification, newsPath } from '#domain/notifications';
import { cleanEmail } from '../accounts/accounts.ts';
import type { Business, Message } from '../business.ts';
import { refuse } from '../documents/guards.ts';
import { runOnTime } from '../jobs/on-time.ts';
import { phoneOf } from '../messages/phone-of.ts';
import { inBatches } from '../in-batches.ts';
import { findAudiences } from './audiences.ts';
import { wordingOf } from '../messages/wording.ts';

const pattern = `${newsPath}/{id}`;
/** How many messages are put into the outbox at once. */
const batchSize = 50;
const atOnce = new Date(0);

/** Sends each notification once, even if its record is edited or deleted and restored. */
export function addNotifications(business: Business) {
  const { documents, jobs, outbox } = business;
  const audiences = findAudiences(business);
  const memoryOf = (id: string) => `newsSent/${id}`;
  const hasGone = (id: string) => documents.read(memoryOf(id)) !== null;

  documents.guard(pattern, ({ params, after, correct }) => {
    if (!after) return;
    const notification = newNotification(after);
    const address = addressed(notification);
    correct(address);
    if (hasGone(params['id']!)) return correct({ status: 'sent' });
    const missing = notification.status && missingToGo({ ...notification, ...address });
    if (missing) refuse(missing);
  });

  const channels: Record<'push' | 'email' | 'sms', (person: Data) => string | null> = {
    push: ({ id }) => id,
    email: ({ email }) => email && cleanEmail(email),
    sms: ({ id }) => phoneOf(business, id),
  };

  /** Everybody once on each channel, in batches. */
  async function batchesOf(notification: NotificationRecord) {
    const people = await audiences[notification.type](notification);
    const wording = wordingOf(business, notification);
    const batches: { message: Data; to: string[] }[] = [];
    for (const channel of ['push', 'email', 'sms'] as const) {
      if (!notification[channel]) continue;
      const found = new Set<string>();
      await inBatches(people, (uid) => {
        const person = documents.read(`users/${uid}`);
        for (const address of eachApart(person ? [person] : [], (one) => [channels[channel](one)])) if (address) found.add(address);
      });
      const to = [...found];
      while (to.length > 0) batches.push({ message: wording[channel], to: to.splice(0, batchSize) });
    }
    return batches;
  }

  runOnTime(business, {
    pattern,
    due({ id, status, scheduledTime }) {
      if (hasGone(id)) return null;
      return status === 'sent' ? atOnce : status === 'scheduled' ? scheduledTime : null;
    },
    async happen(record, time, path) {
      const id: string = record['id'];
      const batches = await batchesOf(newNotification(record));
      return {
        writes: [
          { type: 'set', path: memoryOf(id), data: { time } },
          { type: 'merge', path, data: { status: 'sent' } },
        ],
        alongside() {
          for (const [index, data] of batches.entries()) {
            const key = `${id}/${index}`;
            void jobs.schedule({ kind: 'notification', key, at: time, data: { ...data, key } });
          }
        },
      };
    },
  });

  // One batch at a time, to leave time for others.
  jobs.handle(
    'notification',
    ({ key, message, to }) =>
      documents.write([], () => {
        for (const address of to) void outbox.sendInTurn({ ...message, to: address } as Message);
        // Cancelled in the same transaction, so that it can't run twice.
        void jobs.cancel('notification', key);
      }),
    1,
  );
}
