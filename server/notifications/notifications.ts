/*
 * Sends staff's notifications by push, email and SMS, and keeps a delivery record for each one
 * that has gone out. When a notification falls due, its audience is looked up, the addresses are
 * cut into batches and a job is scheduled for each batch; the job then hands the messages to the
 * outbox. The delivery record is what the parts share: the guard, the due time and the clean-up
 * after a deletion ask it whether the notification has gone. Two functions for staff count the
 * reach beforehand and decide about late messages.
 */
import type { Data } from '#domain/documents';
import { eachApart } from '#domain/each-apart';
import { decode, isMap } from '#domain/encoding';
import {
  type Delivery,
  type NotificationRecord,
  type Reach,
  addressed,
  isForDeeds,
  isLate,
  missingToGo,
  receivedPath,
} from '#domain/notifications';
import { deliveriesPath, newNotification, newsPath } from '#domain/notifications';
import { cleanEmail } from '../accounts/accounts.ts';
import { type Business, CallError, type Message } from '../business.ts';
import { changeDataOnce } from '../data-change.ts';
import { find } from '../documents/find.ts';
import { refuse } from '../documents/guards.ts';
import { runOnTime } from '../jobs/on-time.ts';
import { allowsPush } from '../messages/member-message.ts';
import { phoneOf } from '../messages/phone-of.ts';
import { inBatches } from '../in-batches.ts';
import { findAudiences } from './audiences.ts';
import { addUnsubscribing } from './unsubscribe.ts';
import { wordingOf } from '../messages/wording.ts';

const pattern = `${newsPath}/{id}`;
/** How many messages are put into the outbox at once. */
const batchSize = 50;
/**
 * A time long past, so what is due then doesn't have to wait.
 */
const atOnce = new Date(0);

type Channel = 'push' | 'email' | 'sms';

/** Sends each notification once, even if its record is edited or deleted and restored. */
export async function addNotifications(business: Business) {
  const { documents, functions, jobs, outbox } = business;
  const audiences = findAudiences(business);
  const unsubscribing = addUnsubscribing(business);
  const memoryOf = (id: string) => `${deliveriesPath}/${id}`;
  // The delivery record outlives its notification, so one that is deleted and restored still
  // counts as gone.
  const hasGone = (id: string) => documents.read(memoryOf(id)) !== null;
  const isThere = (id: string) => documents.read(`${newsPath}/${id}`) !== null;

  // The report is the path of the delivery record; without the prefix and its slash, the
  // notification's id is left. Unsubscribing is asked about again here, as somebody may have done
  // so after the batches were made.
  outbox.unless((report, message) => {
    if (!isThere(report.slice(deliveriesPath.length + 1))) return 'Staff have deleted it.';
    return message?.kind === 'email' && unsubscribing.refuses(cleanEmail(message.to)) ? 'They want no more news by email.' : null;
  });

  /** Nobody is asked about what is late of it any more. */
  async function settle(id: string) {
    // Only a deleted notification that had gone out has something to settle. Its record stays,
    // with `late` at 0, so that `hasGone` holds after a restore.
    if (isThere(id) || !hasGone(id)) return;
    await outbox.decide(memoryOf(id), false);
    await documents.write([{ type: 'merge', path: memoryOf(id), data: { late: 0 } }]);
  }
  documents.react(
    'deleted notifications',
    pattern,
    ({ params }) => settle(params['id']!),
    ({ after }) => !after,
  );
  await changeDataOnce(business, 'notifications:late ones that were deleted', async () => {
    const late = documents.query({ collection: deliveriesPath, where: [{ field: 'late', op: '>', value: 0 }], order: [] });
    for (const { id } of late) await settle(id);
  });

  await changeDataOnce(business, 'notifications:when they went out', async () => {
    const gone = documents.query({ collection: newsPath, where: [{ field: 'status', op: '==', value: 'sent' }], order: [] });
    for (const { id } of gone) {
      // What has no delivery time is left as it is.
      const sentAt = documents.read(memoryOf(id))?.['time'];
      if (sentAt) await documents.write([{ type: 'merge', path: `${newsPath}/${id}`, data: { sentAt } }]);
    }
  });

  // Once there is a delivery time, any edit or restored copy gets status and time from it, so it
  // can't be scheduled anew. Before that, a notification without a status may be saved incomplete,
  // while one with a status must have what it needs to go.
  documents.guard(pattern, ({ params, after, correct }) => {
    if (!after) return;
    const notification = newNotification(after);
    const address = addressed(notification);
    correct(address);
    const sentAt: Date | undefined = documents.read(memoryOf(params['id']!))?.['time'];
    if (sentAt) return correct({ status: 'sent', sentAt });
    const missing = notification.status && missingToGo({ ...notification, ...address });
    if (missing) refuse(missing);
  });

  // Where somebody is reached by each channel, or null if they aren't. Push goes by the member's
  // id.
  const channels: Record<Channel, (person: Data) => string | null> = {
    push: ({ id }) => id,
    email: ({ email }) => (email && !unsubscribing.refuses(cleanEmail(email)) ? cleanEmail(email) : null),
    sms: ({ id }) => phoneOf(business, id),
  };

  /** Each address once, with one of those who have it. */
  async function addressesOf(people: readonly string[], channel: Channel): Promise<Map<string, string>> {
    // Keyed by address: if two members share an email address, it stays in the map once, with the
    // uid that was set last. A uid without a user record adds nothing.
    const found = new Map<string, string>();
    await inBatches(people, (uid) => {
      const person = documents.read(`users/${uid}`);
      for (const address of eachApart(person ? [person] : [], (one) => [channels[channel](one)])) if (address) found.set(address, uid);
    });
    return found;
  }

  async function batchesOf(notification: NotificationRecord, people: readonly string[]) {
    const wording = wordingOf(business, notification);
    const batches: { message: Data; to: string[] }[] = [];
    for (const channel of ['push', 'email', 'sms'] as const) {
      if (!notification[channel]) continue;
      const to = [...(await addressesOf(people, channel)).keys()];
      // `splice` takes the addresses out of `to`, which ends the loop: 120 of them make batches of
      // 50, 50 and 20. A channel without addresses makes no batch.
      while (to.length > 0) batches.push({ message: wording[channel], to: to.splice(0, batchSize) });
    }
    return batches;
  }

  /** They find it again, and nobody else does. */
  async function keepFor(people: readonly string[], id: string) {
    // Each path ends in the notification's id, so doing this again overwrites the same records
    // instead of adding more.
    for (let at = 0; at < people.length; at += batchSize) {
      const paths = people.slice(at, at + batchSize).map((uid) => `${receivedPath(uid)}/${id}`);
      await documents.write(paths.map((path) => ({ type: 'set', path, data: { id } })));
    }
  }

  runOnTime(business, {
    pattern,
    // Null means that there is nothing to do. The delivery record is asked first, because the
    // status remains "sent" afterwards and would otherwise make it due again.
    due({ id, status, scheduledTime, missed }) {
      if (hasGone(id)) return null;
      return status === 'sent' ? atOnce : status === 'scheduled' && !missed ? scheduledTime : null;
    },
    async happen(record, time, path) {
      // The business was closed at its time
      if (record['status'] === 'scheduled' && isLate(record['scheduledTime'], time)) {
        // No delivery record is written, so it hasn't gone. `missed` stops the schedule, but if
        // its status becomes "sent", it is still due at once.
        return { writes: [{ type: 'merge', path, data: { missed: true } }] };
      }
      const id: string = record['id'];
      const notification = newNotification(record);
      const people = await audiences[notification.type](notification);
      const batches = await batchesOf(notification, people);
      if (isForDeeds(notification)) await keepFor(people, id);
      // Counts addresses, not people: a member with push and email counts twice.
      const all = batches.reduce((sum, { to }) => sum + to.length, 0);
      const delivery: Delivery = { time, all, reached: 0, failed: 0, late: 0, reasons: [] };
      return {
        writes: [
          { type: 'set', path: memoryOf(id), data: { ...delivery } },
          { type: 'merge', path, data: { status: 'sent', missed: false } },
        ],
        alongside() {
          for (const [index, data] of batches.entries()) {
            // The index tells the batches of one notification apart, as in "abc/0" and "abc/1".
            // The job's handler gets the id back from the part before the slash.
            const key = `${id}/${index}`;
            void jobs.schedule({ kind: 'notification', key, at: time, data: { ...data, key, time } });
          }
        },
      };
    },
  });

  // One batch at a time, to leave time for others.
  jobs.handle(
    'notification',
    ({ key, message, to, time }) =>
      documents.write([], () => {
        const mailing = time && { report: memoryOf(key.split('/')[0]), time };
        for (const address of to) void outbox.sendInTurn(unsubscribing.withWayOut({ ...message, to: address } as Message), mailing);
        // Cancelled in the same transaction, so that it can't run twice.
        void jobs.cancel('notification', key);
      }),
    1,
  );

  functions.add(
    {
      path: 'stripeExpressApp/notifications/reach',
      who: 'staff',
      async run({ body }): Promise<Reach> {
        // The notification comes as encoded text, as it may not have been saved yet; anything else
        // ends in the 400 below.
        const asked: unknown = typeof body['notification'] === 'string' ? decode(body['notification']) : null;
        if (!isMap(asked)) throw new CallError(400, 'Which notification is it?');
        const notification = newNotification(asked);
        const address = addressed(notification);
        // A title has no influence on who is reached, so a missing one doesn't matter here. If
        // something else is missing, the answer is 0 people.
        const isWhole = !missingToGo({ ...notification, ...address, title: 'any' });
        const people = isWhole ? await audiences[notification.type]({ ...notification, ...address }) : [];
        // Holds uids, so a member with both push and email counts once, unlike in the delivery's
        // `all`.
        const reached = new Set<string>();
        for (const channel of ['push', 'email', 'sms'] as const) {
          if (!notification[channel]) continue;
          for (const uid of (await addressesOf(people, channel)).values()) {
            if (channel !== 'push' || allowsPush(business, uid)) reached.add(uid);
          }
        }
        return { people: people.length, reached: reached.size };
      },
    },
    {
      path: 'stripeExpressApp/notifications/late',
      who: 'staff',
      async run({ body: { id, send } }) {
        if (!find(documents, deliveriesPath, id)) throw new CallError(404, 'This notification has never been sent.');
        // Anything but a real `true` decides against sending.
        await outbox.decide(memoryOf(String(id)), send === true);
      },
    },
  );
}
