/** What can be booked: calendars, events and classes, their items and rules. */

import { type OpeningSplit, weekdays } from './opening-hours.ts';
import { openToAll } from './visibility.ts';

export const bookablesPath = 'bookables/bookables/bookables';
/** When an appointment can begin: thousands of times, which only the page needs where one is chosen. Others ask `without` them. */
export const freeTimes = 'ongoingOptions.bookableItems.availableTimes';
export const bookableGroupsPath = 'bookableGroups/bookableGroups/bookableGroups';
/** What staff have deleted, without its items, as long as somebody's booking that isn't archived names it. */
export const formerBookablesPath = 'formerBookables';
export const placeholdersPath = 'bookingPlaceholders';

/** Colours of blocked time in a calendar. */
export const blockedOut = { primary: '#cccccc', secondary: '#e8e8e8' };

/** `bookingPlaceholders/{id}`: blocked time of a calendar. */
export const newPlaceholder = (bookable: string, period: { start: Date; end: Date }) => ({
  ...period,
  title: 'Blocked out',
  color: blockedOut,
  bookable,
  meta: { bookableId: bookable, type: 'placeholder', id: '' },
});

/** Staff see "Calendar" (ongoing), "Event" and "Class" (recurring). */
export type BookableType = 'ongoing' | 'event' | 'recurring';

/** An appointment type of a calendar, a ticket type of an event, or one date of a class. Lengths count the calendar's intervals. */
export const newBookableItem = (id: string) => ({
  id,
  name: '',
  description: '' as string | null,
  price: 0 as number | null,
  requiredGroups: [] as string[],
  restrictedGroups: [] as string[],
  rewardEarner: true,
  rewardClaimable: true,
  filterIds: [] as string[],
});

export interface BookableItem extends Partial<ReturnType<typeof newBookableItem>> {
  id: string;
  name: string;
  price: number | null;
  // of an appointment
  bookingLength?: number | null;
  postBookingPrepLength?: number | null;
  splitBookingGap?: number | null;
  splitBookingLength?: number | null;
  /** Free start times, kept up to date by the backend. Missing until they have been computed. */
  availableTimes?: Date[] | null;
  // of a class or an event
  /** Without one, there is no limit. */
  capacity?: number | null;
  /** The people who come. The backend counts them. */
  number?: number | null;
  /** Free places that newcomers can't have, as somebody waits for them. The backend counts them, too. */
  held?: number | null;
  /** Closed by staff: members can't book it any more. */
  full?: boolean | null;
  // of a class
  startTime?: Date | null;
  endTime?: Date | null;
  /** The rule that made it. */
  configId?: string | null;
  /** Set in the app only, never stored. */
  userHasAlreadyBookedStatus?: string | null;
}

export const newAppointmentItem = (id: string): BookableItem => ({
  ...newBookableItem(id),
  bookingLength: 2,
  postBookingPrepLength: 0,
  splitBookingGap: 0,
  splitBookingLength: 0,
});

export const newTicketItem = (id: string): BookableItem => ({ ...newBookableItem(id), capacity: null, number: 0, full: false });

export const newClassItem = (id: string): BookableItem => ({
  ...newTicketItem(id),
  startTime: null,
  endTime: null,
  configId: null,
  userHasAlreadyBookedStatus: null,
});

/** A filter for long lists of items. Items name theirs in `filterIds`. */
export const newItemFilter = (id: string) => ({
  id,
  name: null as string | null,
  description: null as string | null,
  icon: null as string | null,
  image: null as string | null,
  /** Not used: the order of the list counts. */
  index: 99,
});

export type BookableItemFilter = ReturnType<typeof newItemFilter>;

/** A weekly break of a calendar. Ignored while it has no day or start. */
export interface RecurringUnavailability {
  id: string;
  name: string;
  /** "sunday" to "saturday", empty while nobody has chosen. */
  day: string;
  /** On the location's clocks, as "9:0". */
  start: OpeningSplit['start'];
  duration: number | null;
}

export type StatusOfNotification = 'request' | 'confirmed' | 'cancelled' | 'paid' | 'refunded' | 'redeemed';

export interface StatusNotification {
  status: StatusOfNotification | null;
  message: string | null;
}

const about = '#bookable# - #item# : #date# (#until#)';

/** What members read unless staff write something else. The backend fills the gaps. */
export const defaultNotifications = (): { status: StatusOfNotification; message: string }[] => [
  { status: 'request', message: `Booking request received. ${about}` },
  { status: 'confirmed', message: `Booking confirmed. ${about}` },
  { status: 'cancelled', message: `Booking cancelled. ${about}` },
  { status: 'paid', message: `Booking paid $#paymentAmount# by #paymentMethod#. ${about}` },
  { status: 'refunded', message: `Booking refunded $#refundedAmount#. ${about}` },
  { status: 'redeemed', message: `Booking redeemed. ${about}` },
];

/** What a new bookable of this type tells its members. */
export const firstNotifications = (type: BookableType | null): StatusNotification[] =>
  defaultNotifications().filter(({ status }) => (type && status === 'cancelled') || (type === 'recurring' && status === 'confirmed'));

/** The dates of a class: each chosen weekday at a time. */
export interface BookableRule {
  id: string | null;
  name: string | null;
  description: string | null;
  /** From Sunday on. */
  days: { day: string; selected: boolean }[];
  /** On the clocks of the bookable's location, as "9:5". */
  startTime: string | null;
  duration: number;
  price: number | null;
  capacity: number | null;
  rewardEarner: boolean;
  rewardClaimable: boolean;
  requiredGroups: string[] | null;
  restrictedGroups: string[] | null;
  filterIds: string[];
}

export const newRule = (id: string | null, startTime: string | null): BookableRule => ({
  id,
  name: null,
  description: null,
  days: weekdays.map((day) => ({ day, selected: false })),
  startTime,
  duration: 60,
  price: 10,
  capacity: null,
  rewardEarner: true,
  rewardClaimable: true,
  requiredGroups: null,
  restrictedGroups: null,
  filterIds: [],
});

export interface DeletedDate {
  id: string;
  configId: string | null;
  startTime: Date | null;
  /** Staff hadn't called it off before. */
  isOpen?: boolean;
}

interface ClassOptions {
  eventMaxCapacity: null;
  bookableItems: BookableItem[];
  /** What staff have deleted though its rule makes it again. The backend notes it, so that what was called off stays so. */
  calledOff?: DeletedDate[];
}

/** `bookables/bookables/bookables/{id}`. Each type has its items, and more, in options of its own. */
export const newBookable = () => ({
  id: '',
  index: 0,
  name: '',
  /** The collection that it is in. */
  group: null as string | null,
  groupName: null,
  description: null as string | null,
  image: null as string | null,
  icon: null as string | null,
  type: null as BookableType | null,
  inappPayment: 'required' as 'required' | 'unavailable' | 'optional',
  gst: 'inclusive' as 'inclusive' | 'notApplicable',
  eventOptions: {
    startTime: null as Date | null,
    endTime: null as Date | null,
    eventMaxCapacity: null,
    full: false,
    bookableItems: [] as BookableItem[],
  },
  ongoingOptions: {
    baseIntervalMins: 15,
    allowFreebooking: false,
    bookableItems: [] as BookableItem[],
    recurringUnavailable: [] as RecurringUnavailability[],
    limitWeeks: null as number | null,
  },
  recurringOptions: { eventMaxCapacity: null, bookableItems: [] } as ClassOptions,
  bookableItemFilters: [] as BookableItemFilter[],
  disabled: false,
  prohibitBookingXMinsPrior: 0 as number | null,
  allowBookingXMinsAfter: 0 as number | null,
  selectionInstructions: null as string | null,
  allowUserCancel: false,
  allowUserRedeem: false,
  allowUserMarkPaid: false,
  autoConfirm: true,
  autoRedeem: false,
  noteInstructions: null as string | null,
  /** Counts for moving an appointment, too. */
  userCantCancelWithinXDaysPrior: null as number | null,
  autoRefundOnUserCancelPercentage: 100 as number | null,
  reservationMaxNumber: 10 as number | null,
  allowUserInputNumber: false,
  rewardPrograms: [] as string[],
  rewardStamps: 0 as number | null,
  rewardCost: null as number | null,
  rewardPercentageDiscount: 100 as number | null,
  rewardClaimable: false,
  /** One location. Its time zone counts for everything that is booked here. */
  availableAt: null as string | null,
  bookingReminderMessage: '',
  bookingPaymentMessage: '',
  bookingThanksMessage: '',
  statusNotifications: [] as StatusNotification[],
  hideCapacities: false,
  firstReminder: -60,
  secondReminder: null,
  forceAppReminder: false,
  reqCardOnAccountForSend: false,
  reqCardOnAccountMessage: 'You must add a card to your account to send bookings.' as string | null,
  requiredGroups: [] as string[],
  restrictedGroups: [] as string[],
  platforms: [] as string[],
  authStates: [] as string[],
  restrictedMessage: null as string | null,
  restrictedRoute: null as string | null,
  onBookRoute: null as string | null,
  onBookAddToGroup: null as string | null,
  recurranceConfigs: [] as BookableRule[],
  showForSomeoneElse: false,
  allowDoubleBook: false,
  hideDayDividers: false,
  showAllItemsNoShowMore: false,
  staffCalendarColor: null as string | null,
});

export type BookableRecord = ReturnType<typeof newBookable> & {
  /** After a merge was taken back, its people are on their way from the one with this id. Until they are here, nobody else gets a place. */
  broughtBack?: string | null;
};

/** `bookableGroups/bookableGroups/bookableGroups/{id}` */
export const newBookableCollection = () => ({
  id: null as string | null,
  index: 100,
  name: null as string | null,
  description: null as string | null,
  image: null as string | null,
  icon: null as string | null,
  ...openToAll(),
});

export type BookableGroupRecord = ReturnType<typeof newBookableCollection>;

/** Where each type keeps its items. */
export const optionsOf = { ongoing: 'ongoingOptions', event: 'eventOptions', recurring: 'recurringOptions' } as const;

export const itemsOf = (bookable: Partial<BookableRecord>): BookableItem[] =>
  (bookable.type && bookable[optionsOf[bookable.type]]?.bookableItems) || [];

/** The record with its items changed. */
export const withItems = <T extends Partial<BookableRecord>>(bookable: T, items: BookableItem[]): T =>
  bookable.type ? { ...bookable, [optionsOf[bookable.type]]: { ...bookable[optionsOf[bookable.type]], bookableItems: items } } : bookable;

const sixWeeks = 6 * 7 * 24 * 60 * 60 * 1000;

/** Such dates of a class go by themselves: it would grow for ever, and bookings have copies of them. */
export const isLongOver = ({ startTime }: Pick<BookableItem, 'startTime'>, now: Date): boolean =>
  !!startTime && startTime.getTime() < now.getTime() - sixWeeks;

/** What staff have just deleted or disabled: dates of a class, or all of it (null). */
export function calledOff(before: BookableRecord, after: BookableRecord): string[] | null {
  if (after.disabled && !before.disabled) return null;
  if (before.type !== 'recurring') return [];
  const left = new Map(itemsOf(after).map((item) => [item.id, item]));
  return itemsOf(before).flatMap(({ id, full }) => (!left.has(id) || (left.get(id)!.full && !full) ? [id] : []));
}
