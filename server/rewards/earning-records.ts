import { type BookingRecord, costsToCancelFrom } from '#domain/bookings';
import { features } from '#domain/collections';
import { posMode } from '#domain/pos';
import { type Condition, type Data, arrayUnion } from '#domain/documents';
import { possibleAnswer } from '#domain/forms/fields';
import { type FormRecord, formsPath, isSaved } from '#domain/forms/form';
import { opensAgain } from '#domain/forms/limits';
import { amountIn } from '#domain/money';
import { cameBack } from '#domain/refunds';
import { type Answers, type Rewarded, typedNumber } from '#domain/rewards';
import { isMap } from '#domain/encoding';
import { productsPath } from '#domain/products';
import { segmentsPath } from '#domain/segments';
import { subscribablesPath } from '#domain/subscriptions';
import { type VisibilityRule, isVisible } from '#domain/visibility';
import type { Documents } from '../business.ts';
import { asMet } from '../documents/closed-records.ts';
import { find } from '../documents/find.ts';
import { zoneOf } from '../locations/location-of.ts';
import { successorOf } from '../merging/successor.ts';
import { isOnTheirWord } from '../payments/has-paid.ts';

type Reader = Pick<Documents, 'read' | 'query'>;

/** What somebody has done with one thing. Rules tell what it earns, and the thing itself what it gives besides. */
export interface EarningAct extends Rewarded {
  times?: number;
  answers?: Answers;
  gives?: { programs: unknown; stamps: number }[];
}

/** From when on people are in the groups of a record, and from when on it earns. Null while nobody knows. */
interface Due {
  opens: Date | null;
  earns: Date | null;
}

interface EarningKind {
  path(uid: string, id: string): string;
  /** The field with the time at which people last stored it, where each time takes them into its groups. Stamps come once. */
  renewed?: string;
  /** Members write these records, so they tell what was done, and staff's own records what that is worth. */
  acts(record: Data, documents: Reader): EarningAct[];
  /** Whether nothing has come of it, so that it is worth nothing any more. */
  undone?(record: Data): boolean;
  /** What has to be confirmed or paid first. All else is worth something at once. */
  waits?: {
    /** When it was made. What is older has earned before it comes back from the archive. */
    madeAt(record: Data): unknown;
    due(record: Data): Due;
  };
  /** Whether it earns anything beside what has earned before, by what `mark` has noted of that. */
  counts?(record: Data, earlier: (condition: Condition) => readonly Data[], now: Date, documents: Reader): boolean;
  mark?(record: Data, now: Date, documents: Reader): Data;
  /** What was paid for it in points, and comes back with its price. */
  spent?(record: Data): { programId: string; cost: number }[];
  /** Ids of the groups that people join by it. */
  groups?(record: Data, documents: Reader): unknown[];
}

const mapsIn = (list: unknown): Data[] => (Array.isArray(list) ? list.filter(isMap) : []);

/** What the lines of an order take of each program. */
export const claimsIn = (lines: readonly Data[]) =>
  lines.flatMap(({ rewardActive: programId, product, quantity }) =>
    programId ? [{ programId: programId as string, cost: (product?.rewardCost ?? 0) * quantity }] : [],
  );

const fromTheStart = new Date(0);
const atOnce: Due = { opens: fromTheStart, earns: fromTheStart };
const notYet: Due = { opens: null, earns: null };
const hour = 60 * 60 * 1000;
const day = 24 * hour;

const timeOf = (value: unknown): number => (value instanceof Date ? value.getTime() : NaN);

/** The product as it is offered by now, or the one that staff have merged it into. */
export const productNow = (documents: Reader, product: Data | null | undefined): Data | null =>
  product?.['id'] ? find(documents, productsPath, successorOf(documents, productsPath, product['id'])) : null;

/** Those of these groups that are still there. */
function openGroups(documents: Reader, ids: unknown): string[] {
  const named = (Array.isArray(ids) ? ids : []).map((id) => successorOf(documents, subscribablesPath, id));
  return named.filter((id) => [segmentsPath, subscribablesPath].some((path) => find(documents, path, id)));
}

/** The class or event as it is offered by now; once staff have deleted it, as it was booked. */
const bookableOf = (documents: Reader, { bookableId, bookable }: Data): Data | null =>
  find(documents, features.bookables.items.path, bookableId) ?? (isMap(bookable) ? bookable : null);

/** What staff sell at the till is there at once, paid or not, unless they had noted by mistake that it was paid. */
const isThereAtOnce = ({ mode, notPaidAfterAll }: Data) => mode === posMode && !notPaidAfterAll;

/** Whether the business has its money for it, or wants none. */
const isSettled = (paid: unknown, price: unknown) => !!paid || !(amountIn(price) > 0);

/** The records by which members earn. */
export const earningKinds: Record<string, EarningKind> = {
  orders: {
    path: (_uid, id) => `orders/${id}`,
    acts: ({ cart }, documents) =>
      mapsIn(cart).flatMap(({ product, quantity: times, rewardActive }): EarningAct[] => {
        if (!product?.id || rewardActive || !(Number.isFinite(times) && times >= 1)) return [];
        const { rewardPrograms: programs, rewardStamps: stamps } = { ...productNow(documents, product), ...product };
        const gives = [{ programs, stamps: (stamps ?? 0) * times }];
        return [{ assetType: 'product', assetId: successorOf(documents, productsPath, product.id), times, gives }];
      }),
    undone: cameBack,
    waits: {
      madeAt: ({ time }) => time,
      due: (order) => (isThereAtOnce(order) || isSettled(order['paid'], order['price']) ? atOnce : notYet),
    },
    spent: ({ cart, claimsTaken }) => (claimsTaken ? claimsIn(mapsIn(cart)) : []),
    groups: ({ cart }, documents) =>
      // a crumb of a product costs next to nothing, and opens no door
      mapsIn(cart)
        .filter(({ quantity }) => quantity >= 1)
        .flatMap(({ product }) => {
          const opened = openGroups(documents, product?.addToGroup);
          // staff may have thought of the segment after the sale
          return opened.length ? opened : openGroups(documents, productNow(documents, product)?.['addToGroup']);
        }),
  },

  bookings: {
    path: (_uid, id) => `bookings/${id}`,
    acts(booking, documents) {
      const { bookableId, bookableItemId: subAssetId, bookableItem, rewardProgramActive } = booking;
      const its = bookableOf(documents, booking);
      if (!its || rewardProgramActive) return [];
      const items = ['eventOptions', 'ongoingOptions', 'recurringOptions'].flatMap((options) => mapsIn(its[options]?.bookableItems));
      // the class may have forgotten a date that is paid weeks later
      const isLeftOut = (items.find(({ id }) => id === subAssetId) ?? bookableItem)?.['rewardEarner'] === false;
      const gives = isLeftOut ? [] : [{ programs: its['rewardPrograms'], stamps: its['rewardStamps'] ?? 0 }];
      return [{ assetType: 'bookable', assetId: bookableId, subAssetId, gives }];
    },
    undone: ({ status }) => status === 'cancelled',
    waits: {
      madeAt: ({ sentAt }) => sentAt,
      due(booking) {
        const { status, paid, bookableItem, startTime = null } = booking as Partial<BookingRecord>;
        if (status !== 'confirmed') return notYet;
        if (isThereAtOnce(booking)) return atOnce;
        const isPaid = paid && !isOnTheirWord(booking as BookingRecord);
        if (!isSettled(isPaid, bookableItem?.price)) return { opens: startTime, earns: startTime };
        // or else somebody buys with the points of twenty classes, and cancels them all
        return { opens: fromTheStart, earns: costsToCancelFrom(booking as BookingRecord) };
      },
    },
    groups: (booking, documents) => [bookableOf(documents, booking)?.['onBookAddToGroup']],
  },

  forms: {
    path: (uid, id) => `users/${uid}/forms/${id}`,
    renewed: 'submissionTime',
    acts({ formId, form }, documents) {
      const its = find(documents, formsPath, formId) as FormRecord | null;
      if (!its || its.object) return [];
      const answers = mapsIn(form?.items).map(({ id, value }) => {
        const field = its.items.find((one) => one.id === id);
        return { id, value: field ? possibleAnswer(field, value) : null };
      });
      const typed = typedNumber(answers, its.rewardItemMultiplierId);
      const times = Number.isNaN(typed) ? 1 : typed;
      const stamps = (isSaved(its) ? its.rewardStampsSave : its.rewardStamps) ?? 0;
      return [{ assetType: 'form', assetId: formId, times, answers, gives: [{ programs: its.rewardPrograms, stamps: stamps * times }] }];
    },
    counts({ formId, location, uid }, earlier, now, documents) {
      const { restrictSubmissionNo: most, restrictOnePerDays: days } = find(documents, formsPath, formId) ?? {};
      if (!most && !days) return true;
      const times: Date[] = earlier({ field: 'of', op: '==', value: formId }).flatMap(({ at }) => at);
      const zone = zoneOf(documents, { location, uid });
      return most ? times.length < most : times.every((time) => opensAgain(time, days, zone) <= now);
    },
    mark({ formId }, now, documents) {
      const { restrictSubmissionNo, restrictOnePerDays } = find(documents, formsPath, formId) ?? {};
      return restrictSubmissionNo || restrictOnePerDays ? { of: formId, at: arrayUnion(now) } : {};
    },
    groups: ({ formId }, documents) => [find(documents, formsPath, formId)?.['addToGroupOnComplete']],
  },

  customerNotes: {
    path: (uid, id) => `users/${uid}/customerNotes/${id}`,
    acts: ({ collection }) => [{ assetType: 'note collection', assetId: collection }],
    // a blank one that is filled in and ticked again still earns
    undone: ({ complete, title, note }) => !complete || ![title, note].some((text) => typeof text === 'string' && text.trim()),
  },

  sequenceCompletions: {
    path: (uid, id) => `users/${uid}/sequenceCompletions/${id}`,
    acts({ sequenceId, sequence, start, end }, documents) {
      const its = find(documents, features.sequences.items.path, sequenceId);
      if (!its) return [];
      // Copies of an interval share its id
      const run = mapsIn(sequence?.intervals);
      let before = timeOf(start);
      const intervals = mapsIn(its['intervals']).filter(({ type, length }, place) => {
        const ended = run[place]?.['complete'] ? timeOf(run[place]['completeTime']) : NaN;
        const seconds = (Math.min(ended, timeOf(end)) - before) / 1000;
        if (ended > before) before = ended;
        // who skips it, or says so of a moment, hasn't done it
        return seconds >= Math.max(1, type === 'triggered' ? 0 : (length ?? 0));
      });
      if (!intervals.length) return [];
      const gives = intervals.map(({ rewardPrograms, rewardStamps }) => ({ programs: rewardPrograms, stamps: rewardStamps ?? 0 }));
      return [{ assetType: 'sequence', assetId: sequenceId, gives }];
    },
    counts({ start, end }, earlier, now) {
      const [from, until] = [timeOf(start), timeOf(end)];
      // the clock of a phone may be ahead
      const isOfToday = from > now.getTime() - day && until < now.getTime() + hour;
      return isOfToday && !earlier({ field: 'until', op: '>', value: start }).some((other) => timeOf(other['from']) < until);
    },
    mark: ({ start, end }) => ({ from: start, until: end }),
    groups: ({ sequenceId }, documents) => [find(documents, features.sequences.items.path, sequenceId)?.['addToGroup']],
  },
};

export const dueFrom = ({ undone, waits }: EarningKind, record: Data): Due => (undone?.(record) ? notYet : (waits?.due(record) ?? atOnce));

/** What a record is worth. What staff sell at the till earns by rules alone. */
export function actsOf({ acts }: EarningKind, record: Data, documents: Reader): EarningAct[] {
  const done = acts(record, documents);
  if (record['mode'] !== posMode) return done;
  return done.map(({ gives: _, ...act }) => ({ ...act, times: act.assetType === 'form' ? 1 : act.times }));
}

/** Whether somebody in these groups is shown it. Where they are and what they hold in their hands is theirs to say. */
const isShownTo =
  (groups: readonly string[], signedIn = true) =>
  ({ requiredGroups, restrictedGroups, authStates }: VisibilityRule) =>
    isVisible({ requiredGroups, restrictedGroups, authStates }, { groups, signedIn, platforms: [], locationId: null });

/**
 * What comes of a press on a page by somebody in these groups. Elements can have no id, or that of the one which they are a duplicate
 * of, so apps name the segment, too. Those of earlier versions don't. Who had to sign in first has pressed it `asGuest`. `place` is that of
 * the element, -1 for one that the page has found.
 */
export function pressOn(
  documents: Reader,
  groups: readonly string[],
  { page, element, segment, asGuest }: Data,
): { earns: boolean; joins: unknown; place: number } {
  const isShown = isShownTo(groups, !asGuest);
  const its = find(documents, features.pages.items.path, page);
  const isClosed = !!its && !isShown(asMet(documents, features.pages, its, groups));
  const elements = mapsIn(its?.['ctas']);
  const named = elements.filter(({ id }) => id === element);
  const pressed = segment === undefined ? named : elements.filter(({ addToGroup }) => addToGroup === segment);
  return {
    earns: !isClosed && (!named.length || named.some(isShown)),
    joins: isClosed ? null : pressed.find(isShown)?.['addToGroup'],
    place: elements.indexOf(named.find((one) => pressed.includes(one)) ?? pressed[0] ?? named[0]!),
  };
}

/** What members go through by themselves, as they meet it, by the kind of record that they then have. */
const doneWith: Record<string, (documents: Reader, record: Data, groups: readonly string[]) => Data | null> = {
  forms: (documents, { formId }) => find(documents, formsPath, formId),
  sequenceCompletions(documents, { sequenceId }, groups) {
    const sequence = find(documents, features.sequences.items.path, sequenceId);
    return sequence && asMet(documents, features.sequences, sequence, groups);
  },
};

/** Whether somebody in these groups can have done this by themselves: a form or a sequence may be closed to them. */
export function isOpenFor(documents: Reader, groups: readonly string[], kindName: string, record: Data): boolean {
  const { requiredGroups, restrictedGroups } = doneWith[kindName]?.(documents, record, groups) ?? {};
  // Guests do what is for guests, and then sign up
  return isShownTo(groups)({ requiredGroups, restrictedGroups });
}
