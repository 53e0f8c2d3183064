/*
 * Fills a business with linked sample records, nearly all under the id "one", so that a reference
 * from one record to another finds something. Constants built on import describe what staff make;
 * a function then derives what one member owns from those same constants and the member's own
 * record. The two are written in that order, because the member's name must be stored before it is
 * read back and copied into bookings, orders and the rest. A caller can alter, multiply or drop
 * records on their way to the store.
 */
import { newAutoprocessor, newProcessTemplate } from '#domain/automations';
import {
  type BookableRecord,
  newAppointmentItem,
  newBookable,
  newBookableCollection,
  newClassItem,
  newPlaceholder,
} from '#domain/bookables';
import { newBooking } from '#domain/bookings';
import { cartPath, newLine } from '#domain/cart';
import { checkoutSettingsPath } from '#domain/checkout';
import { type CollectionFeature, features } from '#domain/collections';
import { newCodeBlock } from '#domain/code-blocks';
import { newContentContainer, newContentPage } from '#domain/content';
import { type Copied, type Owned, copiesOf } from '#domain/copies';
import { newCtaElement } from '#domain/cta-element';
import { newDiscountCode } from '#domain/discounts';
import type { Write } from '#domain/documents';
import { newEngagement, newEngager } from '#domain/engagements';
import { type FieldType, newField, newForm, newFormCollection, newSubmission } from '#domain/forms/form';
import { newMedia } from '#domain/media';
import { newNote, newNotebook, newNotebookCollection } from '#domain/notes';
import { newNotification } from '#domain/notifications';
import { newOrder } from '#domain/orders';
import { newProduct, newProductCollection, newProductOption, newTracker } from '#domain/products';
import { newAssignment, newPermission, newRelator } from '#domain/relators';
import { newReminder } from '#domain/reminders';
import { balancesPath, leaderboardPath, newLevel, newRewardProgram, newRewardProgramGroup, newRule, rewardLogsPath } from '#domain/rewards';
import { newInteractorConfig } from '#domain/rooms';
import { newSegment, newSegmentCollection } from '#domain/segments';
import { newCompletion } from '#domain/sequence-completions';
import { type SequenceRecord, newInterval, newSequence, newSequenceGroup } from '#domain/sequences';
import { newShippingAddress, newShippingMethod } from '#domain/shipping';
import { newStaffNote } from '#domain/staff-notes';
import { newStaffTask } from '#domain/staff-tasks';
import { type SubscribableRecord, newPlan, newSubscribable, newSubscribableCollection, newSubscription } from '#domain/subscriptions';
import { memberMessage, supportPath } from '#domain/support';
import type { UserRecord } from '#domain/user-records';
import { newWebhook } from '#domain/webhooks';
import { firstLocation } from '../server/seed/documents.ts';
import { put } from './business.ts';
import type { OpenBusiness } from './person.ts';

/** The id of whatever there is, so that any address with this in its gaps leads to something. */
export const one = 'one';
/** The form whose answers are records of their own. */
export const entity = 'entity';

/**
 * A data URL carries the whole image, so showing it needs no request to a server.
 */
const picture = 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="40" height="30"><rect width="40" height="30"/></svg>';
const long = 'Bring a towel, something to drink and whatever else you need for an hour of slow stretching and breathing';
const hour = 3600_000;
/**
 * Worked out once, when the module loads. The class, its booking, the placeholder and the reminder
 * therefore share the exact same moment, however late `furnish` is called.
 */
const tomorrow = new Date(Date.now() + 24 * hour);
const yesterday = new Date(Date.now() - 24 * hour);

/**
 * Writes a collection and one item in it, both with the id "one". The long description comes
 * before the item's own values, so an item may replace it, whereas a collection's own description
 * is overwritten. The link to the collection and the index come last and cannot be overridden.
 */
const pair = ({ collections, items, belongsTo }: CollectionFeature, collection: object, item: object) => [
  put(`${collections.path}/${one}`, { ...collection, description: long, index: 0 }),
  put(`${items.path}/${one}`, { description: long, ...item, [belongsTo]: one, index: 0 }),
];

const kinds: FieldType[] = [
  ...(['input_text', 'input_number', 'text_area', 'image', 'file', 'range', 'location', 'radio_select', 'checkbox_select'] as const),
  ...(['date', 'toggle', 'signature', 'map', 'array', 'picker'] as const),
];
const options = [{ key: 'options', value: ['Mornings', 'Evenings'] }];
/**
 * The kind serves as the field's id as well as its type. `replace` changes the first underscore
 * only, which is enough as no kind has two: "text_area" gives "Your text area". The name matters
 * elsewhere: "Your input text" is the source of the key your_input_text, used by the Pets form,
 * the member's record of it and the relator's implementation.
 */
const items = kinds.map((type) => ({ ...newField(type), type, name: `Your ${type.replace('_', ' ')}`, configurations: options }));
/**
 * Stored as a form and also embedded in the member's submission, so both show the same fields.
 */
const form = { ...newForm(), name: 'New here', items, id: one };

/**
 * Its option and its stock tracker both point to "one", the id of the product option stored
 * further down. The order's total depends on this price.
 */
const product = {
  ...newProduct(),
  id: one,
  title: 'Yoga mat',
  price: 40,
  basePrice: 40,
  preMarkdownPrice: 50,
  imageUrls: [picture],
  options: [one],
  inventoryTrackers: [{ ...newTracker(one, firstLocation), name: 'Shelf', number: 7, displayInventoryLevel: true }],
};
/**
 * The member's booking is made from the first class in this list, so the list must not become
 * empty. Its times and its price of 20 agree with that booking.
 */
const yoga: BookableRecord = {
  ...newBookable(),
  id: one,
  name: 'Morning yoga',
  type: 'recurring',
  availableAt: firstLocation,
  allowUserCancel: true,
  recurringOptions: {
    eventMaxCapacity: null,
    bookableItems: [
      {
        ...newClassItem(one),
        name: 'Tomorrow',
        price: 20,
        capacity: 10,
        startTime: tomorrow,
        endTime: new Date(tomorrow.getTime() + hour),
      },
    ],
  },
};
/**
 * Stored separately under the id "advice", which the booking placeholder refers to. The ongoing
 * options are spread from a fresh bookable, because replacing the object as a whole would lose its
 * other defaults.
 */
const advice = {
  ...newBookable(),
  name: 'Advice',
  type: 'ongoing',
  availableAt: firstLocation,
  index: 1,
  ongoingOptions: { ...newBookable().ongoingOptions, bookableItems: [{ ...newAppointmentItem('talk'), name: 'Talk', price: 15 }] },
};
/**
 * Each plan's name doubles as its Stripe plan id. The member's subscription asks for "Month", so
 * renaming that plan here means changing it there too.
 */
const gold: SubscribableRecord = {
  ...newSubscribable(),
  id: one,
  title: 'Gold',
  amount: 19,
  availableAt: firstLocation,
  showUnsubscribe: true,
  image: picture,
  plans: ['Month', 'Year'].map((name) => ({ ...newPlan(), name, price: 19, interval: 'month', stripePlanId: name })),
};
/**
 * The interval names double as their ids. The member's completion is built from this same
 * sequence.
 */
const run: SequenceRecord = {
  ...newSequence(),
  id: one,
  name: 'Warm-up',
  groupId: one,
  image: picture,
  intervals: ['Walk', 'Run'].map((name) => ({ ...newInterval(name), name, length: 30 })),
};
/**
 * The rule gives 1 for the bookable "one", the yoga class above. The member's balance, reward log
 * and leaderboard entry all say 4, which is 4 of the 10 stamps required here.
 */
const counter = {
  ...newRewardProgram({ name: 'Visits' }),
  id: one,
  displayLevels: true,
  displayAccumulators: true,
  leaderboard: true,
  badges: true,
  requiredStamps: 10,
  displayRequiredStamps: true,
  displayLevelIndex: true,
  showQr: true,
  password: 'stretch',
  levels: [{ ...newLevel(), name: 'Guest', color: '#ffcc00' }],
  rewardProgramAssetConfigs: [{ ...newRule('earner'), earnerAssetType: 'bookable', selectedAssetId: one, earns: 1 }],
};
/**
 * Covers two looks: a picture with a description and an icon, and a plain link drawn as a button.
 */
const ctas = [
  newCtaElement({ cta: 'Book a class', description: long, icon: 'calendar', route: '/bookables', image: picture }),
  newCtaElement({ cta: 'The shop', route: '/products', linkAsButton: true }),
];
/**
 * Given alike for reading, creating, updating and deleting in the relator's one permission. That
 * permission has the id "keeps", and the implementation lists the member's uid under the same key,
 * so the two must change together.
 */
const rights = [one, 'base', 'members', 'assignments'];

/** What each feature keeps in collections: one of these, and what lies in it. */
const kept: Record<keyof typeof features, [collection: object, item: object]> = {
  products: [{ ...newProductCollection(), name: 'Mats' }, product],
  bookables: [{ ...newBookableCollection(), name: 'Classes' }, yoga],
  subscribables: [{ ...newSubscribableCollection(), name: 'Memberships' }, gold],
  forms: [{ ...newFormCollection(), name: 'Forms' }, form],
  sequences: [{ ...newSequenceGroup(), name: 'Training' }, run],
  pages: [
    newContentContainer({ title: 'Good to know' }),
    {
      ...newContentPage({ heading: 'Before your first class', ctas, image: picture, publicationId: one }),
      content: [{ ...newCodeBlock(), html: `<h2>Welcome</h2><p>${long}</p>` }],
    },
  ],
  counters: [{ ...newRewardProgramGroup(), name: 'Rewards' }, counter],
  notebooks: [
    { ...newNotebookCollection(), name: 'Diaries' },
    { ...newNotebook(), name: 'Goals', showRecurringLink: true },
  ],
  segments: [{ ...newSegmentCollection(), name: 'Teams' }, newSegment({ name: 'Runners', allowSelfAdd: true })],
};

/** One of everything that staff make, each with the id "one". */
const made = [
  ...Object.entries(kept).flatMap(([name, [collection, item]]) => pair(features[name as keyof typeof features], collection, item)),
  put(`${features.bookables.items.path}/advice`, advice),
  put(`${features.forms.items.path}/${entity}`, {
    ...newForm(),
    name: 'Pets',
    object: true,
    object_type: 'user_display',
    object_heading_property: 'your_input_text',
    items,
    collection: one,
    object_filters: [{ object_filter_id: one, object_filter_name: 'All', object_filter_byproperty: null, object_filter_operator: null }],
  }),
  put(`productOptions/productOptions/productOptions/${one}`, { ...newProductOption(), name: 'Blue', category: 'Colour' }),
  put(`shipping/shipping/shippingMethods/${one}`, { ...newShippingMethod([firstLocation]), name: 'Post', price: 9 }),
  put(`bookingPlaceholders/${one}`, newPlaceholder('advice', { start: tomorrow, end: new Date(tomorrow.getTime() + hour) })),
  put(`engagers/${one}`, { ...newEngager(() => one), name: 'Cheers', comments: true }),
  put(`interactorConfigs/${one}`, {
    ...newInteractorConfig(),
    name: 'Yoga friends',
    displayInput: 'footer-toolbar',
    displayOrder: 'chat',
    displayItem: 'chat-facebook',
    showText: true,
    showImage: true,
    displayParticipants: 'header-toolbar',
    engagerId: one,
  }),
  put(`${features.forms.items.path}/base`, { ...newForm(), name: 'About us', subordinate: true, items: items.slice(0, 2) }),
  put(`relators/${one}`, {
    ...newRelator(),
    name: 'Family',
    description: long,
    baseFormId: 'base',
    whoCanCreate: 'anyone',
    permissions: [
      { ...newPermission('keeps'), name: 'Keeps it', readForms: rights, createForms: rights, updateForms: rights, deleteForms: rights },
    ],
    assignments: [{ ...newAssignment('does'), name: 'Does it' }],
  }),
  put(`news/${one}`, newNotification({ title: 'New times', description: long, status: 'sent', route: '/bookables' })),
  put(`media/${one}`, newMedia({ url: picture, title: 'Hall', group: 'Rooms' })),
  put(`pages/${one}`, { ...newCodeBlock(), title: 'Prices', html: '<h1>Prices</h1><p>A class costs 20.</p>' }),
  put(
    `autoprocessors/${one}`,
    newAutoprocessor({ name: 'Welcome', processTemplates: [newProcessTemplate({ type: 'push', title: 'Hello' })] }),
  ),
  put(`config/tuvo/webhooks/${one}`, { ...newWebhook(), name: 'Till', url: 'https://example.com' }),
  put(`trackedChanges/${one}`, {
    type: 'products',
    operation: 'update',
    path: `products/${one}`,
    date: yesterday,
    staffUid: null,
    old: { title: 'Mat' },
    new: { title: 'Yoga mat' },
  }),
  { type: 'merge', path: checkoutSettingsPath, data: { discountCodes: [newDiscountCode({ code: 'spring', name: 'Spring' })] } } as const,
];

/** What a page reads from the list that led to it, by the name under which a device keeps it. */

/** What a member has of everything. */
function belongingsOf(user: UserRecord) {
  // Everything personal below comes from the stored record, including the uid in the paths, so the
  // record must already hold a uid and an email.
  const { uid, firstName, lastName, email } = user;
  const own = { id: one, uid, firstName, lastName, email, location: firstLocation };
  const start = tomorrow;
  const end = new Date(start.getTime() + hour);
  // The amount paid equals the booking's price of 20, so the booking reads as settled in full.
  const paid = { paid: true, paymentIntentId: null, paymentAmount: 20, activeDiscountCode: null, rewardProgramActive: false };
  const booking = newBooking(yoga, yoga.recurringOptions.bookableItems[0]!, {
    ...own,
    number: 1,
    status: 'confirmed',
    startTime: start,
    endTime: end,
    sentAt: yesterday,
    redeemed: false,
    price: 20,
    ...paid,
    paymentMethod: 'cash',
  });
  // Two mats. The same line goes into the order and into the member's cart, with its id replaced
  // to match its path.
  const line = { ...newLine(product, 2), id: one };
  // The price is written by hand: two mats at 40 make 80, with nothing added for tax or shipping.
  // It does not follow if the product's price changes.
  const order = newOrder({
    ...own,
    cart: [line],
    status: 'received',
    price: 80,
    time: yesterday,
    notes: long,
    paid: true,
    paymentType: 'cash',
    taxIncluded: 0,
    shippingRequired: false,
    shippingPrice: 0,
    shippingMethod: null,
    shippingAddress: null,
    discountCode: null,
    inappFeesApplied: null,
  });
  // The plan must be one that the membership offers, here the first of its two.
  const terms = { id: one, subscriptionId: one, customerId: one, planId: 'Month', location: firstLocation, shippingAddress: null };
  // The card service would be asked for what has an id there
  const { subscriptionId: _unknown, ...subscription } = newSubscription(user, gold, terms);
  // Answers the text field and leaves the other kinds as they were. A new object is made for that
  // field, since the originals are shared with the stored forms.
  const answers = items.map((item) => (item.type === 'input_text' ? { ...item, value: 'Yes' } : item));
  // The order of the spreads matters: the member's details and the id "one" replace the blank
  // submission's defaults, and the form with answers replaces its form.
  const submission = {
    ...newSubmission(),
    ...own,
    name: 'anna bell',
    form: { ...form, items: answers },
    formId: one,
    formGroupId: one,
    submitted: true,
    submissionTime: yesterday,
    status: 'received',
  };
  // Amounts on the invoice are in hundredths, so 1900 matches the membership's 19. The
  // subscription inside it is the one already stripped of its subscription id.
  const payment = {
    id: one,
    uid,
    location: firstLocation,
    status: 'paid',
    date: yesterday,
    subscription,
    subscribable: gold,
    invoice: { data: { object: { amount_paid: 1900, amount_due: 1900, lines: { data: [] } } } },
  };
  const note = newNote({ id: one, title: 'Touch my toes', note: long, collection: one });
  // Points to the note above, which lies in the notebook "one", so the way from a finished
  // sequence to its note leads somewhere.
  const completion = {
    ...newCompletion(one, run, yesterday, new Date(yesterday.getTime() + hour)),
    noteId: one,
    noteCollectionId: one,
  };
  // The key must equal the heading property of the Pets form, or the record would have no heading
  // there.
  const object = { your_input_text: 'Rex', id: one, uid };

  // Puts the same data at the business's path and at the member's. A kind that is not kept in one
  // of these places has null for it, and that write is left out.
  const copies = (kind: Copied, data: Owned) => {
    const { business, member } = copiesOf(kind, data);
    return [business, member].filter((path) => path !== null).map((path) => put(path, data));
  };
  const message = { interactorId: one, interactorConfigId: one, senderUid: uid, senderName: 'anna', text: long, time: yesterday };
  // Nothing is stored here. The writes are handed back so that the caller can pass each of them
  // through `change` first.
  const records = [
    ...copies('bookings', booking),
    ...copies('orders', order),
    ...copies('subscriptions', subscription),
    ...copies('formSubmissions', submission),
    ...copies('subscriptionPayments', payment),
    put(`${cartPath(uid)}/${one}`, line),
    put(`users/${uid}/shippingAddresses/${one}`, { ...newShippingAddress(), streetAddress: '1 Long Road', city: 'Perth' }),
    put(`users/${uid}/customerNotes/${one}`, note),
    put(`users/${uid}/sequenceCompletions/${one}`, completion),
    put(`users/${uid}/custom/display/${entity}/${one}`, object),
    put(`users/${uid}/media/${one}`, { name: 'Me', url: picture, type: 'image', time: yesterday }),
    put(`users/${uid}/reminders/${one}`, newReminder({ uid, title: 'Stretch', message: long, time: tomorrow })),
    put(`users/${uid}/staffNotes/${one}`, { ...newStaffNote(), content: long }),
    put(`users/${uid}/staffTasks/${one}`, { ...newStaffTask(), name: 'Call back', dueTime: tomorrow, userName: 'anna bell' }),
    put(`users/${uid}/groups/${one}`, { name: 'Runners', index: 0, type: 'group' }),
    put(`users/${uid}/contentEngagement/${one}`, { title: 'First class', time: 20, complete: true, ctaClicked: null, date: yesterday }),
    put(`users/${uid}/logs/${one}`, { logs: [], platforms: ['desktop'], time: yesterday, type: 'analytics', version: '1' }),
    put(`${supportPath(uid)}/${one}`, memberMessage(user, long)),
    { type: 'set', path: balancesPath(uid), data: { [one]: 4 } } as const,
    put(`${rewardLogsPath(uid)}/${one}`, { amount: 4, time: yesterday, program: one, editorName: 'sam' }),
    put(`${leaderboardPath(one)}/${uid}`, { uid, number: 4, firstName, lastName }),
    put(`relators/${one}/implementations/${one}`, { name: 'Bells', keeps: [uid], your_input_text: 'Bells' }),
    put(`interactions/${one}`, message),
    put(`engagements/${one}`, newEngagement(user, one, { reactionId: one, comment: null, share: null })),
  ];
  return records;
}

/** Fills a business with one of everything, and gives this member something of it all. `change` may make anything else of each record. */
export async function furnish({ documents }: OpenBusiness, uid: string, change = (write: Write): Write[] => [write]): Promise<void> {
  // Merging leaves the rest of the member's record as it was. This one write bypasses `change`, as
  // the next step depends on it. `change` runs through `flatMap`, so it may return an empty list
  // to drop a record or several writes to multiply it; it is also handed the index as a second
  // argument.
  await documents.write([{ type: 'merge', path: `users/${uid}`, data: { firstName: 'anna', lastName: 'bell' } }, ...made.flatMap(change)]);
  // Reads the record again after the merge, so that bookings, orders and the rest carry the names
  // anna and bell.
  await documents.write(belongingsOf(documents.read(`users/${uid}`) as UserRecord).flatMap(change));
}
