/*
 * Describes the three sorts of bookable item, appointments, tickets and dates of a class, for a
 * generic list editor: how a new one is made, how it is summed up in a line and which rows its
 * form has. Each factory closes over the same Around, and its callbacks read the record when they
 * are called, so names, lengths and conditions follow later edits. The kinds for appointments and
 * tickets only describe. The one for classes also writes to the record, to sort its dates after an
 * edit and to turn a single date into a weekly rule.
 */
import type { WritableSignal } from '@angular/core';
import {
  type BookableItem,
  type BookableRecord,
  type BookableRule,
  newAppointmentItem,
  newClassItem,
  newTicketItem,
} from '#domain/bookables';
import { asRule, byStart, ruleFrom } from '#domain/class-rules';
import { newId } from '#domain/documents';
import { asTitle } from '#domain/users';
import { everyMinute } from '../../../core/clock';
import { windowWidth } from '../../../core/window-width';
import type { Choices, ElementKind, FieldRow } from '../../../kit/field-rows';
import { shownTime } from './shown-time';

/** What the lists of a bookable have to know of it. */
export interface Around {
  /**
   * Written only through update with a fresh object, so whoever reads the signal is told of the
   * change.
   */
  record: WritableSignal<BookableRecord>;
  /** Where it takes place: all times are those of the clocks there. */
  zone(): string;
  groups: Choices;
  /** Writes a price in the currency of that place. */
  money(price: number | null | undefined): string;
}

/** Who can book it, and by which filters members find it. */
export const commonRows = ({ record, groups }: Around): FieldRow<BookableItem & BookableRule>[] => [
  { label: 'Description', key: 'description', control: 'textarea' },
  { label: 'Only show segment', key: 'requiredGroups', control: 'choice', several: true, choices: groups },
  { label: "Don't show segment", key: 'restrictedGroups', control: 'choice', several: true, choices: groups },
  {
    label: 'Filters',
    key: 'filterIds',
    control: 'choice',
    several: true,
    placeholder: 'Choose',
    // A filter whose name is null is still offered, as unnamed. With no filters at all the row is
    // left out, as there would be nothing to choose.
    choices: () => record().bookableItemFilters.map(({ id, name }) => ({ value: id, label: asTitle(name ?? 'unnamed') })),
    when: () => record().bookableItemFilters.length > 0,
  },
];

/**
 * As a const, key and control keep their literal types instead of widening to string, so the row
 * can be checked against the fields of an item.
 */
const titleRow = { label: 'Title', key: 'name', control: 'text', required: true } as const;
const priceRow = { label: 'Price', key: 'price', control: 'number' } as const;
export const capacityRow = { label: 'Capacity', key: 'capacity', control: 'number', placeholder: 'no limit' } as const;
/**
 * Number(null) is 0 and Number(undefined) is NaN, neither above 0, so a free item gives null. The
 * Around comes first and the item second, which lets a kind pass the inner function on as its
 * note.
 */
const priceOf =
  ({ money }: Around) =>
  ({ price }: BookableItem) =>
    Number(price) > 0 ? `price: ${money(price)}` : null;

/**
 * Lengths are stored as counts of the record's base interval, not as minutes. With a base of 15, a
 * bookingLength of 4 reads as 60 mins, and another base would give the same stored count another
 * meaning.
 */
export function appointmentKind(its: Around): ElementKind<BookableItem> {
  const minutes = (intervals: number | null | undefined) => (intervals ?? 0) * its.record().ongoingOptions.baseIntervalMins;
  // Both ends are included: with a base of 15, lengths(1, 10) offers the values 1 to 10, labelled
  // from 15 mins to 150 mins.
  const lengths = (from: number, to: number) => () =>
    Array.from({ length: to - from + 1 }, (_, i) => ({ value: from + i, label: `${minutes(from + i)} mins` }));
  // Works with hasNoPrep so that prep and split rule each other out: a count above 0 in one hides
  // the rows of the other. Those lists begin at 0, which is falsy like null, so choosing 0 brings
  // the hidden rows back.
  const isWhole = ({ splitBookingGap, splitBookingLength }: BookableItem) => !splitBookingGap && !splitBookingLength;
  const hasNoPrep = ({ postBookingPrepLength }: BookableItem) => !postBookingPrepLength;
  return {
    name: 'Appointment',
    fresh: () => newAppointmentItem(newId()),
    duplicated: () => ({ availableTimes: null }),
    // The filter drops the null of a free item before the join, so no stray comma is left.
    note: (item) => [`length: ${minutes(item.bookingLength)} mins`, priceOf(its)(item)].filter(Boolean).join(', '),
    rows: [
      titleRow,
      { ...priceRow, placeholder: 'na' },
      { label: 'Length', key: 'bookingLength', control: 'choice', choices: lengths(1, 10), placeholder: 'Choose', required: true },
      {
        label: 'Post prep',
        key: 'postBookingPrepLength',
        control: 'choice',
        choices: lengths(0, 5),
        when: isWhole,
        help: 'Kept free after each appointment.',
      },
      {
        label: 'Split gap',
        key: 'splitBookingGap',
        control: 'choice',
        choices: lengths(0, 10),
        when: hasNoPrep,
        help: 'A pause in the middle, in which others can book.',
      },
      {
        label: 'Split length',
        key: 'splitBookingLength',
        control: 'choice',
        choices: lengths(0, 10),
        when: hasNoPrep,
        help: 'The part after the pause.',
      },
      ...(commonRows(its) as FieldRow<BookableItem>[]),
    ],
  };
}

export const ticketKind = (its: Around): ElementKind<BookableItem> => ({
  name: 'Ticket',
  fresh: () => newTicketItem(newId()),
  duplicated: () => ({ number: 0 }),
  note: priceOf(its),
  badges: ({ full }) => (full ? [{ text: 'Disabled', color: 'warning' }] : []),
  rows: [
    titleRow,
    priceRow,
    capacityRow,
    { label: 'Disabled', key: 'full', control: 'toggle' },
    ...(commonRows(its) as FieldRow<BookableItem>[]),
  ],
});

/**
 * Goes by the start, so a class that is under way already counts as past. Without a start it is
 * never past.
 */
export const isPast = ({ startTime }: BookableItem) => !!startTime && startTime < everyMinute();

export interface ClassKind extends ElementKind<BookableItem> {
  zone(): string;
  /** Has a rule make this date, and those like it, from now on. */
  convert(item: BookableItem): void;
}

/** The dates of a class. Those that a rule made keep its times. */
export function classKind(its: Around, showsPast: () => boolean): ClassKind {
  // A date with a configId belongs to the rule of that id. Only one without can be deleted or have
  // its times typed in; the others show their time as text, with the warning below it.
  const isOwn = ({ configId }: BookableItem) => !configId;
  const when = ({ startTime, endTime }: BookableItem) => (startTime && endTime ? shownTime(startTime, its.zone(), endTime) : '');
  return {
    name: 'Class',
    // The name comes after the spread, so the record's name wins over the one that newClassItem
    // may bring.
    fresh: () => ({ ...newClassItem(newId()), name: its.record().name }),
    // Without its configId, the copy of a date that a rule made is a single date, whose times can
    // be changed.
    duplicated: () => ({ number: 0, configId: null }),
    title: ({ name, price }) => name + (Number(price) > 0 ? ` ${its.money(price)}` : ''),
    note: when,
    hidden: (item) => isPast(item) && !showsPast(),
    badges(item) {
      // Of the two badges for its state a past date shows only Past, as Disabled no longer matters
      // then.
      const past = isPast(item);
      // The place of the rule counted from 1, the same number that ruleKind shows on the rule
      // itself. If the rule is not found, -1 + 1 gives 0, and the badge has no number.
      const rule = its.record().recurranceConfigs.findIndex(({ id }) => id === item.configId) + 1;
      return [
        ...(past ? [{ text: 'Past', color: 'warning' }] : []),
        ...(item.full && !past ? [{ text: 'Disabled', color: 'danger' }] : []),
        // On a phone, what is the same in every line only makes them hard to read
        ...(windowWidth() <= 900
          ? []
          : item.configId
            ? [{ text: `Weekly ${rule || ''}`, color: 'primary' }]
            : [{ text: 'Single', color: 'medium' }]),
      ];
    },
    deletable: isOwn,
    // An edit can move a date past its neighbours, so the whole list is put in order again.
    afterEdit: () =>
      its.record.update((bookable) => ({
        ...bookable,
        recurringOptions: { ...bookable.recurringOptions, bookableItems: byStart(bookable.recurringOptions.bookableItems) },
      })),
    rows: [
      titleRow,
      { label: 'Time', control: 'reading', text: when, when: (item) => !isOwn(item) },
      {
        label:
          'This item was generated by a rule. You cannot manually change its time or it will be automatically regenerated by the rule.',
        control: 'warning',
        when: (item) => !isOwn(item),
      },
      { label: 'Start time', key: 'startTime', control: 'own', required: true, when: isOwn },
      { label: 'Duration (mins)', key: 'endTime', control: 'own', required: true, when: (item) => isOwn(item) && !!item.startTime },
      priceRow,
      capacityRow,
      {
        label: 'Disable',
        key: 'full',
        control: 'toggle',
        // The switch appears only for a date that the record already holds, not for one that is
        // still being made.
        when: ({ id }) => its.record().recurringOptions.bookableItems.some((one) => one.id === id),
      },
      ...(commonRows(its) as FieldRow<BookableItem>[]),
    ],
    modal: () => import('./item-crud.modal').then((m) => m.ItemCrudModal),
    zone: its.zone,
    convert: (item) =>
      its.record.update((bookable) => {
        // The new rule and the dates that asRule returns go into the record in one update, so
        // nobody reads dates of a rule that is not listed yet. newId() gives the rule its one id,
        // while newId itself is passed on for asRule to call.
        const { recurranceConfigs, recurringOptions } = bookable;
        const rule = ruleFrom(item, its.zone(), newId());
        const bookableItems = asRule(recurringOptions.bookableItems, rule, its.zone(), new Date(), newId);
        return { ...bookable, recurranceConfigs: [...recurranceConfigs, rule], recurringOptions: { ...recurringOptions, bookableItems } };
      }),
  };
}
