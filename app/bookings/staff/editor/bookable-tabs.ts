/*
 * Describes the bookable editor as data: tabs of rows that name a field of the record, its control
 * and the records they show for. The page calls bookableTabs once with what depends on its draft,
 * and uses the result both for its tabs and for the rules of its form. As it is built once,
 * whatever hangs on the record is a function or a getter. The type decides a lot: the item list,
 * that tab's name and many settings. The page draws the rows with the control 'own', in templates
 * with the same key.
 */
import { type BookableRecord, type BookableType, firstNotifications, itemsOf } from '#domain/bookables';
import { newElementId } from '#domain/element-ids';
import type { Help } from '../../../kit/editor-help.modal';
import { type Choice, type Choices, type EditorTab, type ElementKind, type FieldRow } from '../../../kit/field-rows';
import { type Around, appointmentKind, ticketKind } from './item-kinds';
import { zoneElsewhere } from './shown-time';
import { filterKind, notificationKind, unavailabilityKind } from './list-kinds';

type Row = FieldRow<BookableRecord>;

/**
 * Builds a condition for `when` from the types it should hold for. A listed null matches a record
 * without a type yet: for such a record isNoCalendar gives true and hasType gives false.
 */
const is =
  (...types: (BookableType | null)[]) =>
  ({ type }: BookableRecord) =>
    types.includes(type);
const hasType = is('ongoing', 'event', 'recurring');
const isNoCalendar = is('event', 'recurring', null);

/**
 * Value and label differ: a record with 'ongoing' is a Calendar to staff, and one with 'recurring'
 * a Class. The conditions below go by the value.
 */
const types: readonly Choice[] = [
  { value: 'ongoing', label: 'Calendar' },
  { value: 'event', label: 'Event' },
  { value: 'recurring', label: 'Class' },
];

/** What the items of each type are called. */
const itemsAre = { ongoing: 'Appointments', event: 'Tickets', recurring: 'Classes' };

interface AroundTabs extends Around {
  isStored(): boolean;
  /**
   * null counts as no other location, so the Location row stays away, as it does when the sole
   * choice is the one the record has.
   */
  locations(): readonly Choice[] | null;
  /** What changes when it has another location. */
  moved(bookable: BookableRecord): Partial<BookableRecord>;
  segments: Choices;
  rule: ElementKind;
  /** One date of a class. */
  date: ElementKind;
  collectionRow: Row;
  /** Whether there are classes whose times a calendar could take over as pauses. */
  hasClasses(): boolean;
}

export function bookableTabs(its: AroundTabs): EditorTab<BookableRecord>[] {
  /** One whose location was deleted can have the only other one. */
  const canMove = ({ availableAt }: BookableRecord) => !!its.locations()?.some(({ value }) => value !== availableAt);
  const details: Row[] = [
    {
      label: 'Type',
      key: 'type',
      control: 'choice',
      choices: types,
      required: true,
      locked: its.isStored,
      // Choosing a type also replaces the notifications with the first ones for that type.
      // newElementId is called for each copy and spread last, so what it gives wins over what the
      // notification brings along.
      also: ({ type }) => ({ statusNotifications: firstNotifications(type).map((one) => ({ ...one, ...newElementId() })) }),
    },
    { label: 'Name', key: 'name', control: 'text', required: true },
    { label: 'Description', key: 'description', control: 'textarea' },
    { label: 'Location', key: 'availableAt', control: 'choice', choices: its.locations, when: canMove, also: its.moved },
    { label: 'Image', key: 'image', control: 'image' },
    { label: 'Icon', key: 'icon', control: 'icon' },
    {
      label: 'Interval',
      key: 'ongoingOptions.baseIntervalMins',
      control: 'choice',
      choices: [15, 20, 30, 60].map((value) => ({ value, label: `${value} mins` })),
      locked: its.isStored,
      when: is('ongoing'),
      help: 'Appointments begin in such steps, and take one or more of them.',
    },
    { label: 'Start time', key: 'eventOptions.startTime', control: 'own', required: true, when: is('event') },
    {
      label: 'Duration (mins)',
      key: 'eventOptions.endTime',
      control: 'own',
      required: true,
      // The end is entered as a length, which has to be counted from a start. So the row waits
      // until there is one.
      when: ({ type, eventOptions }) => type === 'event' && !!eventOptions.startTime,
    },
    {
      label: 'Payment',
      key: 'inappPayment',
      control: 'choice',
      choices: [
        { value: 'required', label: 'Pay when booking' },
        { value: 'unavailable', label: 'Pay later' },
        { value: 'optional', label: 'Pay now or later' },
      ],
    },
  ];

  const settings: Row[] = [
    {
      label: 'Unavailabilities',
      control: 'sheet',
      when: is('ongoing'),
      rows: [
        { label: 'Unavailabilities', key: 'ongoingOptions.recurringUnavailable', control: 'list', of: unavailabilityKind },
        {
          label: 'Autocreate',
          key: 'ongoingOptions.recurringUnavailable',
          control: 'own',
          // Offers the page's button while the list is empty and there are classes with rules. The
          // first pause hides it, which keeps a second press from appending the same ones again.
          // The sheet around it has tested the type already.
          when: ({ ongoingOptions }) => !ongoingOptions.recurringUnavailable.length && its.hasClasses(),
        },
      ],
    },
    { label: 'Reminders', control: 'sheet', when: its.isStored, rows: [{ label: 'Reminders', key: 'id', control: 'own' }] },
    {
      label: 'Notifications',
      control: 'sheet',
      rows: [{ label: 'Notifications', key: 'statusNotifications', control: 'list', of: notificationKind }],
    },
    { label: 'Filters', control: 'sheet', rows: [{ label: 'Filters', key: 'bookableItemFilters', control: 'list', of: filterKind }] },
    { label: 'General', control: 'heading' },
    {
      label: 'Add to segment',
      key: 'onBookAddToGroup',
      control: 'choice',
      choices: its.segments,
      help: 'Whoever books joins it, once the booking is confirmed.',
    },
    { label: 'Staff calendar color', key: 'staffCalendarColor', control: 'colour' },
    { label: 'Link on booking', key: 'onBookRoute', control: 'link', placeholder: '/bookings', help: 'Where members go after booking.' },
    {
      label: 'Allow X mins post',
      key: 'allowBookingXMinsAfter',
      control: 'number',
      when: isNoCalendar,
      help: 'How long after its start it can still be booked.',
    },
    {
      label: 'Require card on account',
      key: 'reqCardOnAccountForSend',
      control: 'toggle',
      // Whoever has to pay when booking isn't asked for a card on account as well. 'optional',
      // 'unavailable' and a record without a choice show the row.
      when: ({ inappPayment }) => inappPayment !== 'required',
    },
    {
      label: 'Require card message',
      key: 'reqCardOnAccountMessage',
      control: 'text',
      placeholder: 'message',
      when: ({ reqCardOnAccountForSend }) => reqCardOnAccountForSend,
    },
    {
      label: 'Tax',
      key: 'gst',
      control: 'choice',
      choices: [
        { value: 'inclusive', label: 'Inclusive' },
        { value: 'notApplicable', label: 'Not applicable' },
      ],
    },
    its.collectionRow,
    { label: 'Booking', control: 'heading' },
    { label: 'Allow adjust booking number', key: 'allowUserInputNumber', control: 'toggle', when: hasType },
    {
      label: 'Max number per booking',
      key: 'reservationMaxNumber',
      control: 'number',
      placeholder: 'na',
      // Needs both a type and the switch above: without that switch there is no number to limit.
      when: (bookable) => hasType(bookable) && bookable.allowUserInputNumber,
    },
    { label: 'Hide capacities', key: 'hideCapacities', control: 'toggle', when: isNoCalendar },
    { label: 'Allow user mark paid', key: 'allowUserMarkPaid', control: 'toggle' },
    { label: 'Auto confirm', key: 'autoConfirm', control: 'toggle', help: 'Otherwise staff confirm each booking that no places decide.' },
    {
      label: 'Show note provision',
      key: 'noteInstructions',
      control: 'text',
      placeholder: 'instructions',
      when: hasType,
      help: 'With a text, members can add a note.',
    },
    { label: 'Show "for someone else"', key: 'showForSomeoneElse', control: 'toggle', when: hasType },
    { label: 'Hide day dividers', key: 'hideDayDividers', control: 'toggle', when: is('recurring') },
    { label: 'Show all items (no +/-)', key: 'showAllItemsNoShowMore', control: 'toggle', when: hasType },
    { label: 'Allow double book by single user', key: 'allowDoubleBook', control: 'toggle', when: is('recurring') },
  ];

  const mayCancel = ({ allowUserCancel }: BookableRecord) => allowUserCancel;
  const limits: Row[] = [
    { label: 'Allow user cancel', key: 'allowUserCancel', control: 'toggle', when: hasType },
    {
      label: 'No cancel within (days)',
      key: 'userCantCancelWithinXDaysPrior',
      control: 'number',
      when: mayCancel,
    },
    { label: 'Auto refund % on cancel', key: 'autoRefundOnUserCancelPercentage', control: 'number', when: mayCancel },
    {
      label: 'Future booking limit (weeks)',
      key: 'ongoingOptions.limitWeeks',
      control: 'number',
      placeholder: 'book anytime',
      when: is('ongoing'),
    },
    { label: 'No booking within (mins)', key: 'prohibitBookingXMinsPrior', control: 'number', when: hasType },
    { label: 'Disabled', key: 'disabled', control: 'toggle', when: its.isStored },
  ];

  // Holds three lists, each under its own key in the record. Their conditions exclude one another,
  // so one shows at a time, and none before a type is chosen.
  const items: EditorTab<BookableRecord> = {
    value: 'items',
    // A getter, since the type can change after the tabs are built: the label is Items at first,
    // and Tickets once the type is 'event'.
    get label() {
      const { type } = its.record();
      return type ? itemsAre[type] : 'Items';
    },
    lacks: (bookable) => !itemsOf(bookable).length,
    rows: [
      {
        label: 'Appointments',
        key: 'ongoingOptions.bookableItems',
        control: 'list',
        of: appointmentKind(its),
        when: is('ongoing'),
      },
      { label: 'Tickets', key: 'eventOptions.bookableItems', control: 'list', of: ticketKind(its), when: is('event') },
      {
        // Worked out at each reading, because another location can bring another zone, and because
        // the answer depends on the moment asked about. Without a zone from zoneElsewhere the
        // plain name stands.
        get label() {
          const zone = zoneElsewhere(new Date(), its.zone());
          return zone ? `Classes (${zone})` : 'Classes';
        },
        key: 'recurringOptions.bookableItems',
        control: 'list',
        of: its.date,
        when: is('recurring'),
      },
    ],
  };

  // The page compares with these values: it starts on 'details', goes from 'rules' to 'items'
  // after adding, and draws extra controls for 'rules', 'items' and 'restrictions'. Renaming one
  // here needs the same change there.
  return [
    { value: 'details', label: 'Details', rows: details },
    {
      value: 'rules',
      label: 'Weekly',
      when: is('recurring'),
      rows: [{ label: 'Every week', key: 'recurranceConfigs', control: 'list', of: its.rule }],
    },
    items,
    { value: 'advanced', label: 'Settings', rows: settings },
    { value: 'restrictions', label: 'Restrict', rows: limits },
  ];
}

/**
 * The texts call tabs by their labels and have to follow when one changes. Items is the label
 * before a type is chosen; later that tab is called Appointments, Tickets or Classes.
 */
export const help: Help = {
  paragraphs: [
    'Welcome to the bookable editor.',
    'This page allows you to create and customize bookables in your app.',
    'You can click on the tabs at the top of the page to expose various controls for your bookable.',
    'The Details tab allows you to add in the basic information of your bookable to get it up and running.',
    'The Items tab allows you to add bookable items. In the case of a “calendar” bookable type this will be the appointments you offer ' +
      'on your calendar. In the case of an “event” bookable type, this will be the types of tickets available. In the case of a “class” ' +
      'bookable type, this will be the various upcoming classes (added one by one, or by a weekly class under “Weekly”).',
    'The Settings tab allows you to fine-tune the details for the bookable.',
    'The Restrict tab allows you to limit the access of the bookable for certain users.',
    'If you have any questions, click below to watch extensive video lessons on the bookable editor.',
  ],
  lessons: 'bookings',
};
