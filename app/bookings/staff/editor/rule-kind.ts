/*
 * Describes the weekly rules of a class and keeps the dates in step with them. weeklyRule holds
 * what needs no more than a zone; ruleKind spreads it and adds what depends on the record, such as
 * numbers, capacity and the steps after an edit and before a deletion. Both steps put their
 * question to staff first and write the dates only after the answer, through change, the one place
 * here that updates the record.
 */
import type { BookableItem, BookableRecord, BookableRule } from '#domain/bookables';
import { newRule } from '#domain/bookables';
import { type OldDates, hasSameTimes, outdatedBy, withRule, withoutRule } from '#domain/class-rules';
import { newId } from '#domain/documents';
import { splitTime, twoDigits } from '#domain/opening-hours';
import { shownAt } from '#domain/time-zones';
import { capitalise } from '#domain/users';
import type { ElementKind, FieldRow } from '../../../kit/field-rows';
import type { Overlays } from '../../../platform/overlays/overlays.service';
import { zoneElsewhere } from './shown-time';
import { type Around, capacityRow, commonRows } from './item-kinds';

/** On which days and when a class takes place every week, and for how much. */
export const weeklyRule = (zone: () => string) =>
  ({
    // Leaves out what is missing, so a rule without a start shows its name with no dash behind it.
    title: ({ name, startTime }) => [name, startTime && twoDigits(startTime)].filter(Boolean).join(' - '),
    // An unticked day yields an empty array, which flatMap drops; a ticked one yields its first
    // three letters.
    note: ({ days }) => days.flatMap(({ day, selected }) => (selected ? [capitalise(day.slice(0, 3))] : [])).join(', '),
    rows: [
      { label: 'Name', key: 'name', control: 'text', required: true },
      { label: 'Days', key: 'days', control: 'own' },
      {
        label: 'Time',
        key: 'startTime',
        control: 'time',
        step: 5,
        required: true,
        // A getter, because the abbreviation can change with summer time and is to be worked out
        // whenever the help is read. Spreading the list of rows keeps it, but spreading this row
        // would freeze the text of that moment.
        get help() {
          const elsewhere = zoneElsewhere(new Date(), zone());
          return elsewhere ? `On the clocks of the location (${elsewhere})` : undefined;
        },
      },
      { label: 'Duration (mins)', key: 'duration', control: 'number' },
      { label: 'Price', key: 'price', control: 'number' },
    ],
    modal: () => import('./rule-crud.modal').then((m) => m.RuleCrudModal),
    // A duration that is missing or not above 0 falls back to the one before the edit, and to 60
    // if there was none: 90 changed to 0 becomes 90 again.
    tidied: ({ duration }, before) => (duration > 0 ? {} : { duration: before?.duration || 60 }),
  }) satisfies Partial<ElementKind<BookableRule>>;

/** Says how many people have booked these dates, for a question. */
type Booked = (dates: readonly string[]) => Promise<string>;

/** The weekly rules of a class. Its dates follow each change of them. */
export function ruleKind(its: Around, overlays: Overlays, booked: Booked): ElementKind<BookableRule> {
  const items = () => its.record().recurringOptions.bookableItems;
  // Hands over the list as it is at the time of the update, which matters after an await, when one
  // read earlier may be out of date. The rest of the record is passed on as it was.
  const change = (to: (items: BookableItem[]) => BookableItem[]) =>
    its.record.update((bookable): BookableRecord => {
      const { recurringOptions } = bookable;
      return { ...bookable, recurringOptions: { ...recurringOptions, bookableItems: to(recurringOptions.bookableItems) } };
    });

  const common = weeklyRule(its.zone);

  return {
    ...common,
    name: 'Weekly class',
    none: 'A class that takes place each week, such as every Tuesday at 6 PM.',
    // Begins at the current full hour in the zone of the class: at 14:25 there, with hour 14 and
    // minute 0. getHours would bring in this device's zone, hence getUTCHours.
    fresh: () => ({
      ...newRule(newId(), splitTime(shownAt(new Date(), its.zone()).getUTCHours(), 0)),
      name: its.record().name || null,
    }),
    badges({ id }) {
      const rules = its.record().recurranceConfigs;
      // A position and not a fixed number: once the first of three rules is gone, the third
      // becomes 2. A rule that stands alone has no badge.
      const place = rules.findIndex((rule) => rule.id === id) + 1;
      return rules.length > 1 ? [{ text: `${place}`, color: 'primary' }] : [];
    },
    rows: [...common.rows, capacityRow, ...(commonRows(its) as FieldRow<BookableRule>[])],

    async afterEdit(rule, before) {
      // Without a before, or with the same times, the choice is 'stay'. Moved times that leave no
      // date outdated mean 'retain' without a question. Only outdated dates lead to one, and only
      // then are their bookings looked up.
      const isMoved = before && !hasSameTimes(rule, before);
      const old = isMoved ? outdatedBy(rule, items(), its.zone(), new Date()).map(({ id }) => id) : [];
      const choice = old.length ? await askAboutOld(overlays, old.length, await booked(old)) : isMoved ? 'retain' : 'stay';
      // Reads the dates and the time anew, since the question may have stood open for a while.
      change((all) => withRule(all, { rule, before }, choice, its.zone(), new Date(), newId));
    },

    async beforeDelete({ id }) {
      const { role } = await overlays.ask({
        header: 'Delete rule',
        message: 'Choose from the following rule deletion options.',
        buttons: [
          { text: 'Cancel', role: 'cancel' },
          { text: 'Delete rule only', role: 'rule' },
          { text: 'Delete rule & items', role: 'items' },
        ],
      });
      // Closing the dialog in another way counts as Cancel: false comes back and no date is
      // touched.
      if (role !== 'rule' && role !== 'items') return false;
      change((all) => withoutRule(all, id, role === 'rule'));
      return true;
    },
  };
}

async function askAboutOld(overlays: Overlays, number: number, booked: string): Promise<OldDates> {
  const { role } = await overlays.ask({
    header: 'Rule items',
    message:
      `Your rule change has removed or changed start/end times for ${number} bookable items previously created by the rule. ${booked}\n\n ` +
      'Would you like to delete those items automatically or retain them and create the new items as well, or reconcile to adjust the old ' +
      'items to the new times.',
    cssClass: 'keeps-line-breaks',
    buttons: [
      { text: 'Reconcile old items', role: 'reconcile' },
      { text: 'Retain old items', role: 'cancel' },
      { text: 'Delete old items', role: 'delete' },
    ],
  });
  // The button for retaining has the role cancel, so dismissing the question does the same as
  // choosing it, and no old date is deleted or moved without a clear answer.
  return role === 'reconcile' || role === 'delete' ? role : 'retain';
}
