import { WebPushError, generateVAPIDKeys, sendNotification } from 'web-push';
import { type Write, newId } from '#domain/documents';
import { isOutside } from '#domain/outside';
import { isOpenApp, subscriptionOf, type Subscription } from '#domain/push-tokens';
import type { Business, Message } from '../business.ts';
import { createPhonePush } from './phone-push.ts';

type Push = Extract<Message, { kind: 'push' }>;
type Parts = Pick<Business, 'settings' | 'url' | 'clock' | 'db' | 'http' | 'documents'>;

const day = 24 * 60 * 60;
/** How many devices of a person get messages: those that were used last. */
const mostDevices = 10;
/** How many are looked through for them. */
const mostRead = 100;
/** Messages kept for one device; if it has more unread ones, it won't be opened again. */
const mostUnread = 100;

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

  const forgetting = (uid: string, token: string) => {
    const path = `users/${uid}/pushTokens/${token}`;
    return [path, ...documents.below(path)].map((path): Write => ({ type: 'delete', path }));
  };
  const forget = (uid: string, token: string) => documents.write(forgetting(uid, token));

  /** The one used last first. */
  const devicesOf = (uid: string) =>
    documents
      .query({ collection: `users/${uid}/pushTokens`, where: [], order: [], limit: mostRead })
      .sort((a, b) => Number(b['time'] ?? 0) - Number(a['time'] ?? 0));

  documents.guard('users/{uid}/pushTokens/{token}', ({ params, before, after, write }) => {
    if (before || !after) return;
    const others = devicesOf(params['uid']!).filter(({ id }) => id !== params['token']);
    for (const { id } of others.slice(mostDevices - 1)) write(...forgetting(params['uid']!, id));
  });

  async function toOpenApp(token: string, { to, title, text, data = {} }: Push) {
    const path = `users/${to}/pushTokens/${token}`;
    if (documents.below(path).length >= mostUnread) return forget(to, token);
    const id = newId();
    await documents.write([{ type: 'set', path: `${path}/messages/${id}`, data: { id, title, text, data, time: business.clock.now() } }]);
  }

  const addressOf = (route: string | undefined) => (!route || isOutside(route) ? (route ?? '') : `#${route}`);

  async function toBrowser(subscription: Subscription, { title, text, image, data = {} }: Push) {
    const notification = {
      title,
      body: text.slice(0, 800),
      image,
      icon: documents.read('theme/images')?.['images']?.['inappicon'] ?? undefined,
      // The open app handles the click itself.
      data: { ...data, onActionClick: { default: { operation: 'focusLastFocusedOrOpen', url: addressOf(data['route']) } } },
    };
    await sendNotification(subscription, JSON.stringify({ notification }), {
      vapidDetails: { subject: `mailto:${settings.ownerEmail}`, ...keys },
      TTL: day,
      timeout: 10_000,
    });
  }

  /** Whether at least one push service accepted it. */
  return async function sendPush(message: Push): Promise<boolean> {
    const tokens = devicesOf(message.to).slice(0, mostDevices);
    const answers = await Promise.allSettled(
      tokens.map(async ({ id: token, platforms }) => {
        if (isOpenApp(token)) {
          await toOpenApp(token, message);
          return false;
        }
        const subscription = subscriptionOf(token);
        const phone = subscription ? null : (['android', 'ios'] as const).find((system) => phones[system] && platforms?.includes(system));
        if (phone) {
          const known = await phones[phone]!(token, message);
          if (!known) await forget(message.to, token);
          return known;
        }
        if (!subscription) return false;
        try {
          await toBrowser(subscription, message);
          return true;
        } catch (error) {
          const gone = error instanceof WebPushError && (error.statusCode === 404 || error.statusCode === 410);
          if (!gone) throw error;
          await forget(message.to, token);
          return false;
        }
      }),
    );
    if (answers.some((answer) => answer.status === 'fulfilled' && answer.value)) return true;
    const failed = answers.find((answer) => answer.status === 'rejected');
    if (failed) throw failed.reason;
    return false;
  };
}

/** The server's push keys (VAPID), made at the first start. They never change, as browsers' subscriptions depend on them. */
function ownKeys({ db }: Parts) {
  const kept = () => db.prepare('SELECT public AS publicKey, private AS privateKey FROM push_keys').get();
  if (!kept()) {
    const { publicKey, privateKey } = generateVAPIDKeys();
    db.prepare('INSERT INTO push_keys (public, private) VALUES (?, ?)').run(publicKey, privateKey);
  }
  return kept() as { publicKey: string; privateKey: string };
}
