/** Notifications (news) from staff to members: audiences, and what is missing before one can be sent. */

import { utcTime } from './schedule.ts';

export const newsPath = 'news';

export type AudienceKind = 'all' | 'location' | 'userGroup' | 'lastPurchase' | 'lastActive' | 'cart' | 'reward' | 'content';

/** `news/{id}`: one message from staff to members. It keeps what was entered for other audiences than its own. */
export interface NotificationRecord {
  id: string | null;
  title: string | null;
  description: string | null;
  push: boolean;
  email: boolean;
  sms: boolean;
  /** When it was made. */
  date: Date;
  imageUrl: string | null;
  /** What a tap on it opens. */
  route: string | null;
  status: 'sent' | 'scheduled' | null;
  /** When it is due, and the same hour and minute in UTC, as "7:0". Null if it went out at once. */
  scheduledTime: Date | null;
  hhmmutc: string | null;
  type: AudienceKind;
  /** The id of a location, or "all". */
  topic: string;
  groupId: string | null;
  contentId: string | null;
  contentAfterDate: Date | null;
  /** In seconds. */
  contentTime: number | null;
  rewardId: string | null;
  rewardLowerLimit: number | null;
  rewardUpperLimit: number | null;
  days: number | null;
  /** Kept by the backend: when it went out. */
  sentAt?: Date;
  /** Its time was over when the business could have sent it. It waits until staff send or delete it. */
  missed?: boolean;
}

/** What goes to many isn't sent later than this without asking staff: the party may be over. */
export const isLate = (due: Date, now: Date) => now.getTime() - due.getTime() > 60 * 60 * 1000;

/** `newsSent/{id}`: what has become of a notification. Older ones have only the time. */
export interface Delivery {
  /** When it went out. */
  time: Date;
  /** How many messages that made. */
  all?: number;
  reached?: number;
  failed?: number;
  /** So many are too late by now, and wait for staff. */
  late?: number;
  /** Why some failed. */
  reasons?: { text: string; count: number }[];
}

export const deliveriesPath = 'newsSent';

/** `users/{uid}/received/{id}`: what was sent to this person for something that they have done, or haven't. */
export const receivedPath = (uid: string) => `users/${uid}/received`;

/** Whether a notification is for people who have done something, or haven't. Nothing in it tells later who they were. */
export const isForDeeds = ({ type }: Pick<NotificationRecord, 'type'>) => !['all', 'location', 'userGroup'].includes(type);

export const peopleText = (count: number) => `${count} ${count === 1 ? 'person' : 'people'}`;

/** How far it has come, in a line. Null for older ones, which nobody has counted. */
export function deliveryText({ all, reached = 0, failed = 0, late = 0 }: Delivery): string | null {
  if (all === undefined) return null;
  const left = all - reached - failed - late;
  const parts = [
    reached === all ? `Reached ${peopleText(all)}` : `Reached ${reached} of ${peopleText(all)}`,
    failed && `${failed} failed`,
    late && `${late} late`,
    left && `${left} on the way`,
  ];
  return parts.filter(Boolean).join(', ');
}

/** Before staff delete one: whom it hasn't reached yet never gets it. */
export function questionToDelete({ all = 0, reached = 0, failed = 0 }: Partial<Delivery> = {}): string {
  const left = all - reached - failed;
  const whom = `${peopleText(left)} ${left === 1 ? 'hasn’t' : 'haven’t'} got it yet, and won’t get it any more.`;
  return left > 0 ? `Delete notification? ${whom}` : 'Delete notification?';
}

/** How many people are in an audience, and how many of them can be reached on the way that was chosen. */
export interface Reach {
  people: number;
  reached: number;
}

export const newNotification = (own: Partial<NotificationRecord> = {}): NotificationRecord => ({
  id: null,
  title: null,
  description: null,
  push: true,
  email: false,
  sms: false,
  date: new Date(),
  imageUrl: null,
  route: null,
  status: null,
  scheduledTime: null,
  hhmmutc: null,
  type: 'all',
  topic: 'all',
  groupId: null,
  contentId: null,
  contentAfterDate: null,
  contentTime: 60,
  rewardId: null,
  rewardLowerLimit: 0,
  rewardUpperLimit: 10,
  days: null,
  ...own,
});

interface Audience {
  label: string;
  /** The required field of this audience, and the message when it is missing. */
  choice?: 'topic' | 'groupId' | 'contentId' | 'rewardId' | 'days';
  missing?: string;
}

/** In the order in which staff are offered them. */
export const audiences: Readonly<Record<AudienceKind, Audience>> = {
  all: { label: 'All users' },
  location: { label: 'Store location', choice: 'topic', missing: 'Choose a location.' },
  userGroup: { label: 'Segment', choice: 'groupId', missing: 'Choose a segment.' },
  lastPurchase: { label: 'Last purchase', choice: 'days', missing: 'Enter the number of days.' },
  lastActive: { label: 'Last active', choice: 'days', missing: 'Enter the number of days.' },
  cart: { label: 'Abandoned cart' },
  reward: { label: 'Reward program', choice: 'rewardId', missing: 'Choose a reward program.' },
  content: { label: 'Content engagement', choice: 'contentId', missing: 'Choose a content item.' },
};

/** What is missing in its audience before it can be sent. */
function missingChoice(notification: NotificationRecord): string | null {
  const { choice, missing = null } = audiences[notification.type] ?? { choice: 'topic', missing: 'Choose an audience.' };
  if (!choice) return null;
  const chosen = notification[choice];
  return chosen === null || chosen === undefined || chosen === '' || (choice === 'topic' && chosen === 'all') ? missing : null;
}

const isBlank = (text: string | null) => !text?.trim();

/** What is missing before it can be sent. */
export function missingIn(notification: NotificationRecord): string | null {
  if (isBlank(notification.title)) return 'Enter a title.';
  return isBlank(notification.description) ? 'Enter a body.' : missingChoice(notification);
}

/** What keeps one that is stored from going out. Staff may erase its title, or its body, but not both. */
export const missingToGo = (notification: NotificationRecord) =>
  isBlank(notification.title) && isBlank(notification.description) ? 'Enter a title or a body.' : missingChoice(notification);

/** The business speaks for itself where the title was erased. */
export const headingOf = ({ title }: Pick<NotificationRecord, 'title'>, appName: string) => (isBlank(title) ? appName : title!);

/** The stored `topic` and `groupId`. Members' lists are filtered by them, so they are cleared for other audiences. */
export const addressed = (notification: NotificationRecord): Pick<NotificationRecord, 'topic' | 'groupId'> => ({
  topic: notification.type === 'location' ? notification.topic : 'all',
  groupId: notification.type === 'userGroup' ? notification.groupId : null,
});

/** What makes it go out at once, or at this time. */
export const timed = (time: Date | null): Pick<NotificationRecord, 'status' | 'scheduledTime' | 'hhmmutc'> =>
  time ? { status: 'scheduled', scheduledTime: time, hhmmutc: utcTime(time) } : { status: 'sent', scheduledTime: null, hhmmutc: null };

/** Somebody who looks at their notifications. Guests have no location, and belong to no group. */
interface Reader {
  activeLocation: string | null | undefined;
  groups: readonly string[];
  /** Whether it went to them for something that they have done. */
  hasReceived?: boolean;
}

/** Whether a person may read it in their list. */
export function isShownTo({ status, type, topic, groupId }: NotificationRecord, { activeLocation, groups, hasReceived }: Reader): boolean {
  if (status !== 'sent') return false;
  if (hasReceived) return true;
  if (type === 'all' && topic === 'all') return true;
  return (!!activeLocation && topic === activeLocation) || (!!groupId && (groupId === 'all' || groups.includes(groupId)));
}
