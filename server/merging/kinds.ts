import { autoprocessorsPath } from '#domain/automations';
import { type BookableRecord, itemsOf, placeholdersPath } from '#domain/bookables';
import { type BookingRecord, isToCome } from '#domain/bookings';
import type { Party } from '#domain/capacity';
import { classesAfterParting, dateAfterMerge } from '#domain/class-rules';
import { features } from '#domain/collections';
import type { Condition, Data } from '#domain/documents';
import { engagersPath } from '#domain/engagements';
import { locationsPath } from '#domain/locations';
import { type ProductRecord, productOptionsPath, stockAfterParting } from '#domain/products';
import { implementationsPath } from '#domain/relators';
import { shippingMethodsPath } from '#domain/shipping';
import { webhooksPath } from '#domain/webhooks';

/** Records of members, or about them, that name one of staff's. */
export interface Held {
  /** A collection, or with `group` those of this name wherever they lie. */
  collection: string;
  group?: true;
  /** The field with the id, or with a `list` in which it is. */
  field: string;
  list?: true;
  /** What else tells which one it is. `from` is the id of the one that it named until now. */
  more?(now: Data, record: Data, from: string): Data;
  /** The field with the date or plan that it is for. By that it finds the way back to one that was merged. */
  part?: string;
  /** What is newer than the merge, by this field, stays with the other one all the same. */
  made?: string;
}

/** What staff read before one goes. "#" stands for its name. */
export interface Told {
  collection(id: string): string;
  /** Below members, who are counted. Otherwise the records are. */
  group?: true;
  where(id: string, now: Date): Condition[];
  /** What else counts, where one search doesn't find all. */
  orWhere?(id: string): Condition[];
  /** Who comes, where not only members are counted; null for nobody. */
  party?(record: Data, now: Date): Party | null;
  says: [one: string, several: string];
  /** What becomes of that. */
  after: string;
}

/** A kind of record that staff delete or merge, with all that hangs on one. */
export interface Kind {
  path: string;
  /** The field with its name. */
  name?: string;
  /** In these fields of what staff build stands its id, alone or in a list. */
  fields: readonly string[];
  /** With these words begin the addresses and paths that end with it. */
  addresses: readonly string[];
  /** Or it follows one of these in an address: "?home=". */
  parameters?: readonly string[];
  /** Where it lies among others. Whoever opens that finds nothing once the last one is gone. */
  within?: { path: string; field: string };
  held: readonly Held[];
  /** Collections of these names below members, where each record has the id of the one that it is about. */
  keyed?: readonly { collection: string; more?(now: Data): Data }[];
  /** Fields in which a merge gives one what the other has: dates, plans, rules. When that is brought back, they are as before. */
  gets?: readonly string[];
  /** The ids of the dates or plans that it sells. */
  sells?(record: Data): string[];
  /** What both have by then, once one has come `back` and the `other` has lost what it got. `before` that, it was like this, and like `was` before the merge. */
  parted?(back: Data, other: Data, before: Data, was: Data): { back: Data; other: Data };
  /** What somebody stores for it lies in collections that bear its id. */
  collects?: true;
  /** Above the question before one is deleted. */
  header?: string;
  tells: readonly Told[];
  /** Reminders that have its id in this field end with it. */
  ends?: { reaction: string; field: string };
}

const groups = [
  ...['requiredGroups', 'restrictedGroups', 'addToGroup', 'onBookAddToGroup', 'addToGroupOnComplete', 'onlyGroup', 'grouperUserGroupId'],
  ...['whoCanCreatreSegment', 'allowedPaidOrderingGroups', 'allowedUnpaidOrderingGroups', 'showSegment', 'hideSegment'],
  // of news, and of rules for the home page
  ...['groupId', 'group'],
];
/** Of automations and counters, whose rules are about things of any kind. */
const rules = ['triggerFilterIds', 'clearerAssetIds', 'selectedAssetId'];

const is = (field: Condition['field'], value: unknown): Condition => ({ field, op: '==', value });
const named = (field: string) => (id: string) => [is(field, id)];
const { bookables, counters, forms, notebooks, pages, products, segments, sequences, subscribables } = features;

/** Those who have booked, and still come. */
const toCome = (field: 'bookableId' | 'location'): Pick<Told, 'where' | 'orWhere' | 'party'> => ({
  where: (id, now) => [is(field, id), { field: 'startTime', op: '>', value: now }],
  orWhere: (id) => [is(field, id), is('startTime', null)],
  party(booking, now) {
    const { id, uid, bookableItemId, startTime, number } = booking as BookingRecord;
    return isToCome(booking as BookingRecord, now) ? { id, uid, bookableItemId, startTime, number } : null;
  },
});

function ofBookable(bookable: Data, { bookableItemId, bookableItem, startTime }: Data, from: string): Data {
  const { id, name = null, type } = bookable;
  const booked = { id: bookableItemId, startTime, configId: bookableItem?.configId };
  const date = type === 'recurring' ? dateAfterMerge(bookable as BookableRecord, from, booked) : bookableItemId;
  const moved = date === bookableItemId ? null : { bookableItemId: date, 'bookableItem.id': date };
  return { bookableName: name, 'bookable.id': id, 'bookable.name': name, ...moved };
}

export const kinds: readonly Kind[] = [
  {
    path: subscribables.items.path,
    name: subscribables.items.name,
    fields: [...groups, ...rules],
    addresses: ['subscribables', 'subscribe', 'subscribablegroups'],
    keyed: [{ collection: 'groups', more: ({ title = null }) => ({ name: title }) }],
    held: [
      ...['groups', 'before'].map((field): Held => ({ collection: 'earned', group: true, field, list: true })),
      { collection: 'reminders', group: true, field: 'grouperUserGroupId' },
      {
        collection: 'subscriptions',
        group: true,
        field: 'subscribableId',
        more: ({ id, title = null }, { mergedFrom }) => ({
          subscribableTitle: title,
          'subscribable.id': id,
          'subscribable.title': title,
          ...(mergedFrom === id && { mergedFrom: null }),
        }),
        part: 'planId',
        made: 'created',
      },
    ],
    gets: ['plans', 'stripePlanId', 'stripeProductId', 'amount', 'interval', 'availableAt'],
    sells: ({ plans, stripePlanId }) => (plans ?? [{ stripePlanId }]).map((plan: Data) => plan['stripePlanId']).filter(Boolean),
    header: 'CAUTION: Delete',
    tells: [
      {
        collection: () => 'subscriptions',
        group: true,
        where: (id) => [is('subscribableId', id), is('status', 'active')],
        says: ['pays for #', 'pay for #'],
        after: 'They go on paying, and keep what it opens to them, until their subscription is ended.',
      },
    ],
  },
  {
    path: counters.items.path,
    name: counters.items.name,
    fields: ['rewardPrograms', 'rewardProgramId', 'rewardId'],
    addresses: ['rewards', 'reward-groups', 'programs'],
    gets: ['rewardProgramAssetConfigs'],
    held: [
      { collection: 'rewardlogs', group: true, field: 'program' },
      ...['claimableRewardProgram', 'rewardClaimerActive.rewardProgramId'].flatMap((field): Held[] => [
        { collection: 'bookings', group: true, field },
        { collection: 'bookingsArchive', field },
      ]),
    ],
    tells: [
      {
        collection: () => 'rewards',
        group: true,
        where: (id) => [{ field: [id], op: '>', value: 0 }],
        says: ['has points on #', 'have points on #'],
        after: 'Nobody can see or use them any more.',
      },
    ],
  },
  {
    path: autoprocessorsPath,
    name: 'name',
    fields: ['followerAutoprocessId'],
    addresses: [autoprocessorsPath],
    held: [
      { collection: 'reminders', group: true, field: 'automation' },
      { collection: 'reminders', group: true, field: 'autoProcessFollowerId' },
    ],
    tells: [
      {
        collection: () => 'reminders',
        group: true,
        where: (id) => [is('automation', id), is('archived', false)],
        says: ['is in the middle of #', 'are in the middle of #'],
        after: 'What is still to come for them is called off.',
      },
    ],
    ends: { reaction: 'steps of a deleted automation', field: 'automation' },
  },
  {
    path: notebooks.items.path,
    name: notebooks.items.name,
    fields: ['noteCollection', ...rules],
    addresses: ['mynotes', 'notes', 'myrecurringnotes', 'notecollection', 'noteCollections'],
    held: [
      { collection: 'customerNotes', group: true, field: 'collection' },
      { collection: 'reminders', group: true, field: 'noteTemplate.collection' },
      { collection: 'sequenceCompletions', group: true, field: 'noteCollectionId' },
    ],
    tells: [
      {
        collection: () => 'customerNotes',
        group: true,
        where: named('collection'),
        says: ['has notes in #', 'have notes in #'],
        after: 'Those stay to be read. Recurring notes for it end.',
      },
    ],
    ends: { reaction: 'recurring notes of a deleted notebook', field: 'noteTemplate.collection' },
  },
  {
    path: bookables.items.path,
    name: bookables.items.name,
    fields: ['onlyBookable', ...rules],
    addresses: ['bookables', 'groups'],
    held: [
      { collection: 'bookings', group: true, field: 'bookableId', more: ofBookable, part: 'bookableItemId' },
      { collection: 'bookingsArchive', field: 'bookableId', more: ofBookable, part: 'bookableItemId' },
      { collection: placeholdersPath, field: 'bookable', more: ({ id }) => ({ 'meta.bookableId': id }) },
    ],
    gets: [
      ...['type', 'disabled', 'recurranceConfigs', 'bookableItemFilters', 'recurringOptions.bookableItems'],
      ...['eventOptions.startTime', 'eventOptions.endTime', 'eventOptions.bookableItems'],
      ...['ongoingOptions.bookableItems', 'ongoingOptions.recurringUnavailable'],
    ],
    sells: (bookable) => itemsOf(bookable as BookableRecord).map(({ id }) => id),
    parted: (back, other) => classesAfterParting(back as BookableRecord, other as BookableRecord),
    tells: [
      {
        collection: () => 'bookings',
        ...toCome('bookableId'),
        says: ['has booked #', 'have booked #'],
        after: 'Their bookings stay as they are, unless you cancel them.',
      },
    ],
  },
  {
    path: forms.items.path,
    name: forms.items.name,
    fields: ['baseFormId', 'form_id', 'readForms', 'createForms', 'updateForms', 'deleteForms', ...rules],
    addresses: ['forms', 'formcollections', 'form', 'objects'],
    held: [
      { collection: 'forms', group: true, field: 'formId' },
      { collection: 'formSubmissions', field: 'formId' },
      { collection: 'formSubmissionArchive', field: 'formId' },
      { collection: 'implementations', group: true, field: 'parentForm' },
    ],
    collects: true,
    tells: [
      {
        collection: () => 'forms',
        group: true,
        where: named('formId'),
        says: ['has filled in #', 'have filled in #'],
        after: 'What they have sent stays to be read.',
      },
      {
        collection: (id) => id,
        group: true,
        where: () => [],
        says: ['keeps records in #', 'keep records in #'],
        after: 'Nobody finds them any more.',
      },
    ],
  },
  {
    path: products.items.path,
    name: products.items.name,
    fields: ['onlyProduct', ...rules],
    addresses: ['products', 'collections'],
    held: [{ collection: 'cart', group: true, field: 'product.id', more: ({ title = null }) => ({ 'product.title': title }) }],
    gets: ['inventoryTrackers'],
    parted: (back, other, before, was) =>
      stockAfterParting(back as ProductRecord, other as ProductRecord, before as ProductRecord, was['inventoryTrackers'] ?? []),
    tells: [
      {
        collection: () => 'cart',
        group: true,
        where: named('product.id'),
        says: ['has # in the cart', 'have # in the cart'],
        after: 'They can’t buy it any more.',
      },
    ],
  },
  {
    path: sequences.items.path,
    name: sequences.items.name,
    fields: rules,
    addresses: ['sequences', 'sequencegroups', 'sequence'],
    held: [{ collection: 'sequenceCompletions', group: true, field: 'sequenceId' }],
    tells: [
      {
        collection: () => 'sequenceCompletions',
        group: true,
        where: named('sequenceId'),
        says: ['has done #', 'have done #'],
        after: 'What they have done stays to be read.',
      },
    ],
  },
  {
    path: pages.items.path,
    name: pages.items.name,
    fields: ['contentId', ...rules],
    addresses: ['content', 'contentdetail'],
    within: { path: pages.collections.path, field: pages.belongsTo },
    keyed: [{ collection: 'contentEngagement' }],
    held: [],
    tells: [],
  },
  { path: 'pages', name: 'title', fields: ['customPageId'], addresses: ['pages'], held: [], tells: [] },

  // These are never merged
  {
    path: pages.collections.path,
    name: pages.collections.name,
    // parameters of an element are pairs of a key and a value
    fields: ['home'],
    addresses: ['content', 'contentdetail'],
    parameters: ['home'],
    held: [],
    tells: [],
  },
  {
    path: segments.items.path,
    fields: [...groups, ...rules],
    addresses: ['group'],
    held: [],
    tells: [
      {
        collection: () => 'groups',
        group: true,
        where: named('id'),
        says: ['is in #', 'are in #'],
        after: 'What it opens stays open to them, and nobody else gets in.',
      },
    ],
  },
  {
    path: 'interactorConfigs',
    fields: [],
    addresses: ['interactorConfigs'],
    held: [],
    tells: [
      {
        collection: () => 'interactorStatus',
        where: named('interactorConfig'),
        says: ['room is of this kind', 'rooms are of this kind'],
        after: 'Rooms of this kind close for everybody, private ones between two people, too.',
      },
    ],
  },
  {
    path: 'relators',
    fields: ['object_relevant_relator_id', 'object_parent_relator_id'],
    addresses: ['relators'],
    held: [],
    tells: [
      {
        collection: implementationsPath,
        where: () => [],
        says: ['shared record is of this kind', 'shared records are of this kind'],
        after: 'Nobody can open them any more.',
      },
    ],
  },
  {
    // what is offered somewhere names it, and is shown elsewhere then
    path: locationsPath,
    fields: [],
    addresses: ['location'],
    held: [],
    tells: [
      {
        collection: () => 'users',
        where: named('activeLocation'),
        says: ['person has chosen #', 'people have chosen #'],
        after: 'They belong to the default location then.',
      },
      {
        collection: () => 'bookings',
        ...toCome('location'),
        says: ['has booked something there', 'have booked something there'],
        after: 'Unless you cancel it, they are expected at the default location then.',
      },
      {
        collection: () => subscribables.items.path,
        where: named('availableAt'),
        says: ['membership is sold at #', 'memberships are sold at #'],
        after: 'They move to a location with the same currency. If there is none, choose "Available at" yourself.',
      },
    ],
  },
  { path: webhooksPath, fields: ['webhookId'], addresses: ['webhooks'], held: [], tells: [] },
  { path: engagersPath, fields: ['engagerId'], addresses: [engagersPath], held: [], tells: [] },
  { path: productOptionsPath, fields: ['options'], addresses: ['productOptions'], held: [], tells: [] },
  { path: shippingMethodsPath, fields: ['shippingMethodId'], addresses: ['shippingMethods'], held: [], tells: [] },
];
