/*
 * Turns records about sending into short texts that tell staff what is stuck and where to go.
 * `sendingTroubles` puts failing services, late deliveries and missed notifications into one list,
 * while `wayOut` looks at a single way of sending and whether it is connected. Both build on
 * `outages` and give signals that follow the data. They call `inject`, so they have to be called
 * in an injection context.
 */
import { type Signal, computed, inject } from '@angular/core';
import { dateText } from '#domain/dates';
import { type Outage, type Sending, type WayOut, outagesPath, sendingPath } from '#domain/integrations';
import { type Delivery, type NotificationRecord, deliveriesPath, headingOf, newsPath } from '#domain/notifications';
import { AuthService } from '../core/auth.service';
import { live } from '../core/live';
import { environment } from '../environment';
import { DATABASE } from '../platform/hosts';

/** Something that staff have to know or to do, for messages to leave. */
export interface Trouble {
  heading: string;
  line: string;
  /** Where it can be mended. */
  route: string;
}

/**
 * Keyed by the same ids that outage records carry, which is how `outages` finds its words and
 * route.
 */
const ways: Record<WayOut, { messages: string; service: string; route: string }> = {
  email: { messages: 'Emails', service: 'mail service', route: '/setupEmail' },
  sms: { messages: 'SMS', service: 'SMS service', route: '/setupTwilio' },
};

/** Mails and SMS that fail at present. */
function outages() {
  const [auth, database] = [inject(AuthService), inject(DATABASE)];
  // Who may not enter the controls gets null in place of a query, so nothing is asked of the
  // database for them.
  const known = live(() => (auth.entersControls() ? database.collection<Outage>(outagesPath) : null), []);
  return computed(() =>
    known().map(({ id, since, reason }) => ({
      id,
      heading: `${ways[id].messages} have been failing since ${dateText(since)}`,
      line: `They are kept for a day, and go out once this works: ${reason}`,
      route: ways[id].route,
    })),
  );
}

/** What staff see on their dashboard. */
export function sendingTroubles(): Signal<readonly Trouble[]> {
  const [auth, database] = [inject(AuthService), inject(DATABASE)];
  const failing = outages();
  const ifStaff = <T>(query: () => T) => (auth.entersControls() ? query() : null);
  const late = live(() => ifStaff(() => database.collection<Delivery & { id: string }>(deliveriesPath).where('late', '>', 0)), []);
  // Compares the ids as joined text. When a delivery goes from 5 late messages to 4, the ids are
  // equal, so `lateNews` doesn't have to query again.
  const lateIds = computed(() => late().map(({ id }) => id), { equal: (a, b) => a.join() === b.join() });
  // With no late deliveries there is no query, rather than an 'in' with an empty list.
  const lateNews = live(
    () => (lateIds().length ? database.collection<NotificationRecord>(newsPath).where('id', 'in', lateIds()) : null),
    [],
  );
  // Deliveries can be here before their notifications are, so a general name fills in until then.
  const nameOf = (id: string) => {
    const notification = lateNews().find((one) => one.id === id);
    return notification ? `“${headingOf(notification, environment.appName)}”` : 'A notification';
  };
  const missed = live(() => ifStaff(() => database.collection<NotificationRecord>(newsPath).where('missed', '==', true)), []);
  return computed(() => [
    ...failing(),
    ...late().map(({ id, late }) => ({
      heading: `${nameOf(id)} is late`,
      line: `${late} of its messages wait for you to send or delete them.`,
      route: `/notifications/send/${id}`,
    })),
    ...missed().map((notification) => ({
      heading: `“${headingOf(notification, environment.appName)}” wasn’t sent`,
      line: `The app was closed at its time, ${dateText(notification.scheduledTime)}. Send it now, or delete it.`,
      route: '/notifications/manager?type=scheduled',
    })),
  ]);
}

/** What keeps one way from working. `isConnected` is null until that is known. */
export function wayOut(way: () => string | null) {
  const database = inject(DATABASE);
  const sending = live(() => database.doc<Sending>(sendingPath));
  const failing = outages();
  // Ways other than email and SMS become null, which `isConnected` counts as connected and for
  // which `troubles` finds no outage.
  const watched = computed(() => (way() === 'email' || way() === 'sms' ? (way() as WayOut) : null));
  // Three answers: true, false, and null while the sending document isn't there.
  const isConnected = computed(() => !watched() || (sending() ? !!sending()![watched()!] : null));
  const troubles = computed((): readonly Trouble[] => {
    const own = watched();
    // Only a certain false goes on to the "No … is connected" row, which then takes the place of
    // any outage. While the answer is null, known outages still show.
    if (!own || isConnected() !== false) return failing().filter(({ id }) => id === own);
    const { messages, service, route } = ways[own];
    return [
      { heading: `No ${service} is connected`, line: `${messages} reach nobody until there is one. Press here to connect it.`, route },
    ];
  });
  return { isConnected, troubles, longestText: computed(() => sending()?.longestText) };
}
