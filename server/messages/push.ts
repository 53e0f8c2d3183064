import { setTimeout as pause } from 'node:timers/promises';
import { WebPushError, generateVAPIDKeys, sendNotification } from 'web-push';
import { type Data, type Write, newId } from '#domain/documents';
import { emailPath } from '#domain/integrations';
import { isOutside } from '#domain/outside';
import { isOpenApp, subscriptionOf, type Subscription } from '#domain/push-tokens';
import type { Business, Message } from '../business.ts';
import { devicesInUse, devicesOf, forgetting } from './devices.ts';
import { canMail } from './email.ts';
import { reasonIn } from './failures.ts';
import { fitting } from './fitting.ts';
import { createPhonePush } from './phone-push.ts';

type Push = Extract<Message, { kind: 'push' }>;
type Parts = Pick<Business, 'settings' | 'url' | 'clock' | 'db' | 'http' | 'documents'>;

const day = 24 * 60 * 60;
/** How many devices of a person get messages: those that were used last. */
const mostDevices = 10;
/** A device with more unread messages probably won't be opened again, and gets no others. If it is, these are still there. */
const mostUnread = 100;
/** In ms. */
const longestWait = 20_000;

/**
 * Push messages to all devices of a person: by the browser's or phone's push service, or, where there is none, as a document that the
 * open app follows and shows.
 */
export function createPush(business: Parts) {
  const { db, http, documents, settings } = business;
  db.exec(`
    CREATE TABLE IF NOT EXISTS push_keys (public TEXT NOT NULL, private TEXT NOT NULL);
    CREATE TABLE IF NOT EXISTS push_owners (token TEXT PRIMARY KEY, uid TEXT NOT NULL) WITHOUT ROWID;
  `);
  const keys = ownKeys(business);
  const phones = createPhonePush(settings);
  // Phones may only register if their push service is set up: otherwise the system closes the app.
  http.get('/push/key', async () => ({ publicKey: keys.publicKey, phones: Object.keys(phones) }));

  // A token belongs to whoever registered it last, for devices that people share.
  const owner = db.prepare('SELECT uid FROM push_owners WHERE token = ?');
  const own = db.prepare('INSERT OR REPLACE INTO push_owners (token, uid) VALUES (?, ?)');
  const disown = db.prepare('DELETE FROM push_owners WHERE token = ? AND uid = ?');
  documents.react('push-token-owner', 'users/{uid}/pushTokens/{token}', async ({ params: { uid, token }, after }) => {
    if (!after) return void disown.run(token, uid);
    const before = owner.get(token) as { uid: string } | undefined;
    own.run(token, uid);
    if (before && before.uid !== uid) await forget(before.uid, token);
  });

  const forget = (uid: string, token: string) => documents.write(forgetting(documents, uid, [token]));

  documents.guard('users/{uid}/pushTokens/{token}', ({ params, before, after, time, correct, write }) => {
    // A clock that is ahead would make all others old
    if (after?.['time'] > time) correct({ time });
    if (before || !after) return;
    const others = devicesOf(documents, params['uid']!).flatMap(({ id }) => (id === params['token'] ? [] : [id]));
    write(...forgetting(documents, params['uid']!, others.slice(mostDevices - 1)));
  });

  const addressOf = (route: string | undefined) => (!route || isOutside(route) ? (route ?? '') : `#${route}`);

  async function toBrowser(subscription: Subscription, message: Push, name?: string): Promise<boolean> {
    const { image, data = {} } = message;
    const payload = fitting(message, (title, body) => ({
      notification: {
        title,
        body,
        image,
        icon: documents.read('theme/images')?.['images']?.['inappicon'] ?? undefined,
        tag: name,
        // The open app handles the click itself.
        data: { ...data, onActionClick: { default: { operation: 'focusLastFocusedOrOpen', url: addressOf(data['route']) } } },
      },
    }));
    try {
      await sendNotification(subscription, JSON.stringify(payload), {
        vapidDetails: { subject: `mailto:${settings.ownerEmail}`, ...keys },
        TTL: day,
        timeout: 10_000,
      });
      return true;
    } catch (error) {
      if (!(error instanceof WebPushError)) throw error;
      if (error.statusCode === 404 || error.statusCode === 410) return false;
      throw new Error(`The push service answered ${error.statusCode}: ${error.body.slice(0, 300)}`);
    }
  }

  /** Gives false where no push service knows the device. */
  async function toDevice({ id: token, platforms }: Data, message: Push, name?: string): Promise<boolean> {
    const subscription = subscriptionOf(token);
    const phone = subscription ? null : (['android', 'ios'] as const).find((system) => phones[system] && platforms?.includes(system));
    if (!subscription && !phone) return false;
    const isKnown = await inTime(subscription ? toBrowser(subscription, message, name) : phones[phone!]!(token, message, name));
    if (!isKnown) await forget(message.to, token);
    return isKnown;
  }

  let toldAt = -Infinity;
  /** Where mails take the place of push messages, nobody would notice. */
  function tell(reason: Error) {
    const now = business.clock.now().getTime();
    if (now - toldAt < day * 1000) return;
    toldAt = now;
    console.error(`Push messages fail, and mails go in their place. The reason: ${reasonIn(reason)}`);
  }

  return {
    /** What the open apps of this person show. It stays until they have read it. */
    forOpenApps({ to, title, text, data = {} }: Push, time: Date): Write[] {
      const openApps = devicesOf(documents, to)
        .slice(0, mostDevices)
        .filter(({ id }) => isOpenApp(id));
      return openApps.flatMap(({ id: token }): Write[] => {
        const path = `users/${to}/pushTokens/${token}`;
        if (documents.below(path).length >= mostUnread) return [{ type: 'delete', path }];
        const id = newId();
        return [{ type: 'set', path: `${path}/messages/${id}`, data: { id, title, text, data, time } }];
      });
    },

    /** Whether at least one push service accepted it for a device in use. Throws when another try makes sense. */
    async send(message: Push, name?: string): Promise<boolean> {
      const devices = devicesOf(documents, message.to)
        .slice(0, mostDevices)
        .filter(({ id }) => !isOpenApp(id));
      const inUse = new Set(devicesInUse(documents, message.to).map(({ id }) => id));
      const answers = await Promise.allSettled(devices.map((device) => toDevice(device, message, name)));
      if (answers.some((answer, place) => answer.status === 'fulfilled' && answer.value && inUse.has(devices[place]!['id']))) return true;
      const failed = answers.find((answer) => answer.status === 'rejected');
      if (!failed) return false;
      if (!message.otherwise || !canMail(settings, documents.read(emailPath))) throw failed.reason;
      tell(failed.reason);
      return false;
    },
  };
}

/** Not every library gives up by itself on a service that says nothing. */
const inTime = (answer: Promise<boolean>): Promise<boolean> =>
  Promise.race([
    answer,
    pause(longestWait, null, { ref: false }).then(() => {
      throw new Error('The push service says nothing.');
    }),
  ]);

/** The server's push keys (VAPID), made at the first start. They never change, as browsers' subscriptions depend on them. */
function ownKeys({ db }: Parts) {
  const kept = () => db.prepare('SELECT public AS publicKey, private AS privateKey FROM push_keys').get();
  if (!kept()) {
    const { publicKey, privateKey } = generateVAPIDKeys();
    db.prepare('INSERT INTO push_keys (public, private) VALUES (?, ?)').run(publicKey, privateKey);
  }
  return kept() as { publicKey: string; privateKey: string };
}
