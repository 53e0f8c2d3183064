/*
 * Describes three further lists of a bookable, its notifications, its filters and its weekly
 * unavailabilities, for the same generic editor. They need nothing from the record around them, so
 * they are constants instead of factories, and their callbacks work from the element alone. Some
 * rows depend on each other: a status brings its message along, and an image and an icon exclude
 * one another.
 */
import {
  type BookableItemFilter,
  type RecurringUnavailability,
  type StatusNotification,
  defaultNotifications,
  newItemFilter,
} from '#domain/bookables';
import { newId } from '#domain/documents';
import { newElementId } from '#domain/element-ids';
import { twoDigits, weekdays } from '#domain/opening-hours';
import { type ElementKind, choices } from '../../../kit/field-rows';

/** What members hear about their bookings, one text for each step. */
export const notificationKind: ElementKind<StatusNotification> = {
  name: 'Notification',
  fresh: () => ({ status: null, message: null, ...newElementId() }),
  title: ({ status }) => status,
  note: ({ message }) => message,
  rows: [
    {
      label: 'Status',
      key: 'status',
      control: 'choice',
      placeholder: 'Choose',
      choices: choices(defaultNotifications().map(({ status }) => status)),
      // Returns the whole default for the chosen status, its message included. A status that has
      // no default gives an empty object, which adds nothing.
      also: ({ status }) => defaultNotifications().find((one) => one.status === status) ?? {},
      help: 'Choosing one begins with its usual text.',
    },
    {
      label: 'Message',
      key: 'message',
      control: 'textarea',
      placeholder: 'message',
      help: 'Words between # are filled in: #bookable#, #item#, #date#, #until#, #paymentAmount#, #paymentMethod#, #refundedAmount#.',
    },
  ],
};

const hasImage = ({ image }: BookableItemFilter) => !!image;

export const filterKind: ElementKind<BookableItemFilter> = {
  name: 'Filter',
  fresh: () => newItemFilter(newId()),
  icon: ({ icon }) => icon,
  image: ({ image }) => image,
  rows: [
    { label: 'Name', key: 'name', control: 'text' },
    { label: 'Description', key: 'description', control: 'textarea' },
    { label: 'Image', key: 'image', control: 'image', when: ({ icon }) => !icon },
    {
      label: 'Icon',
      key: 'icon',
      control: 'icon',
      // The image row asks for no icon and this one for no image, so whichever is set hides the
      // other until it is removed.
      when: (filter) => !hasImage(filter),
      help: 'Filters can be grouped by using the same icon. Intuitive filtering techniques are automatically applied to grouped filters.',
    },
  ],
};

/** Weekly stretches in which a calendar takes no appointments. */
export const unavailabilityKind: ElementKind<RecurringUnavailability> = {
  name: 'Unavailability',
  fresh: () => ({ id: newId(), name: '', day: '', start: '', duration: 60 }),
  // Needs both the day and the start before it says anything about time. A missing duration reads
  // as 0 mins.
  note: ({ day, start, duration }) =>
    day && start ? `${day} ${twoDigits(start)}, ${duration ?? 0} mins` : 'It has no day or no time yet.',
  rows: [
    { label: 'Name', key: 'name', control: 'text' },
    { label: 'Day', key: 'day', control: 'choice', choices: choices(weekdays), expected: true },
    { label: 'Starts at', key: 'start', control: 'time', step: 15, expected: true },
    { label: 'Duration (mins)', key: 'duration', control: 'number', placeholder: '60' },
  ],
};
