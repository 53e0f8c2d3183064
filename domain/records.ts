/*
 * Reads a stored record by its path, so that missing fields and values of another kind come out in
 * one expected shape. Small kinds are built first and set into larger ones, and these end up in
 * one table, `kinds`, keyed by collection names. asRead turns a path into such a key with
 * kindName, picks the kind and applies it. The kinds are constants made while the module loads, so
 * one has to stand above those that use it; kindName is a function declaration and can be called
 * before its place in the text.
 */
import { newAutoprocessor, newProcessTemplate } from './automations.ts';
import {
  type BookableItem,
  type BookableRecord,
  newBookable,
  newBookableCollection,
  newClassItem,
  newItemFilter,
  newPlaceholder,
  newRule,
} from './bookables.ts';
import type { BookingRecord } from './bookings.ts';
import { type CheckoutSettings, newCheckoutSettings } from './checkout.ts';
import { newCodeBlock } from './code-blocks.ts';
import { features } from './collections.ts';
import { newContentContainer, newContentPage, newDynamicOrder, newDynamicWhere } from './content.ts';
import { newCtaElement } from './cta-element.ts';
import { newDiscountCode } from './discounts.ts';
import type { Data } from './documents.ts';
import { isMap } from './encoding.ts';
import { type EngagementRecord, newEngager } from './engagements.ts';
import { newField, newForm, newFormCollection, newSubmission } from './forms/form.ts';
import { type Kind, type Earlier, anything, date, flag, like, listOf, number, text } from './kinds.ts';
import { newLocation } from './new-location.ts';
import { newMedia } from './media.ts';
import { newNote, newNotebook, newNotebookCollection } from './notes.ts';
import { newNotification } from './notifications.ts';
import { type CartLineRecord, type OrderRecord, type SoldProduct, newOrder } from './orders.ts';
import { newProduct, newProductCollection, newProductOption, newTracker } from './products.ts';
import { newAssignment, newPermission, newRelator } from './relators.ts';
import { newReminder } from './reminders.ts';
import { type LeaderboardEntryRecord, type RewardLogRecord, newLevel, newRewardProgram, newRewardProgramGroup } from './rewards.ts';
import { newRule as newRewardRule } from './rewards.ts';
import { type InteractionRecord, type InteractorStatusRecord, newInteractorConfig } from './rooms.ts';
import { newSegment, newSegmentCollection } from './segments.ts';
import { type SequenceCompletionRecord, newInterval, newSequence, newSequenceGroup } from './sequences.ts';
import { newShippingAddress, newShippingMethod } from './shipping.ts';
import { newStaffNote } from './staff-notes.ts';
import { newStaffTask } from './staff-tasks.ts';
import { newStatusStep } from './status-steps.ts';
import { type Arrears, type SubscriptionPaymentRecord, type SubscriptionRecord, newPlan, newSubscribable } from './subscriptions.ts';
import { newSubscribableCollection, newSubscriptionSettings } from './subscriptions.ts';
import type { SupportMessageRecord, SupportRequestRecord } from './support.ts';
import type { MembershipRecord, UserRecord } from './user-records.ts';
import { newWebhook } from './webhooks.ts';

/**
 * What there is in each kind of record. A new one tells its fields; beside it stands what that can't tell: the kind of what may be empty,
 * and what is in lists and maps. The compiler names those that are missing here.
 */

const map: Kind<never> = (value) => (isMap(value) ? (value as never) : null);
/**
 * For lists of which no more is known than that the entries are maps. `map` hands such an entry on
 * as it is, so the fields inside are not put right.
 */
const maps = listOf(map);
const texts = listOf(text);
/** Who a record is about, as it was then. */
const person = { firstName: text, lastName: text, email: text, photo: text, typedNames: map };
/**
 * Spread into cta, page, the containers of pages, notebooks and segments, so a change here reaches
 * all of them. Form fields and the recurranceConfigs of a bookable name just the two group lists
 * themselves.
 */
const whoSees = { platforms: texts, authStates: texts, availableAt: texts, requiredGroups: texts, restrictedGroups: texts };

/**
 * Has four users: the content of a page, the detailMarkdown of products and of subscribables, and
 * the records under `pages`.
 */
const codeBlock = like(newCodeBlock(), { scripts: maps });
/**
 * Used in pages and in sequences. The second argument is for fields whose kind a new element can't
 * show; `number` there turns a stored '40' into 40, as it does for the price of a product.
 */
const cta = like(newCtaElement(), {
  ...whoSees,
  queryParams: maps,
  imageHeight: number,
  imageWidth: number,
  meta: map,
  gridWidthSm: anything,
  gridWidthMd: anything,
  gridWidthLg: anything,
  imageColumn: anything,
});
/**
 * Nested lists need a kind for their entries, or the fields within would stay as stored. Where the
 * second argument is empty, as for dynamicOrders, the new entry alone tells the kinds.
 */
const page = like(newContentPage(), {
  ...whoSees,
  content: listOf(codeBlock),
  ctas: listOf(cta),
  publicationReleaseDate: date,
  meta: anything,
  dynamicWheres: listOf(like(newDynamicWhere(), { staticValue: anything })),
  dynamicOrders: listOf(like(newDynamicOrder(), {})),
  dynamicLimit: number,
  maxLengthHeading: number,
  maxLengthDescription: number,
  backgroundAngle: number,
  customCssMd: flag,
  customCssIos: flag,
  customCssBorder: flag,
  backgroundOpacity: anything,
  ctaSlidesPerViewSm: anything,
  ctaSlidesPerViewMd: anything,
  ctaSlidesPerViewLg: anything,
  ctaDefaultColWidthSm: anything,
  ctaDefaultColWidthMd: anything,
  ctaDefaultColWidthLg: anything,
  imageWidthInElement: anything,
  mediaLeftRightWidth: anything,
});

/**
 * The arguments merely serve to get a tracker with its fields. A stored { id: 's' } is read with
 * number 0 and an empty list of options.
 */
const tracker = like(newTracker('', ''), { inventoryLevels: maps });
/**
 * Products and what is sold in a cart line share this, so shipping data is read alike before and
 * after a product goes into the cart.
 */
const shipped = { adaptiveShipping: maps };
const rewards = { rewardCost: number, rewardPercentageDiscount: number };
/**
 * Called by `product` alone, which settles the two prices first. A price that is null stays null
 * instead of becoming 0: { price: '40', basePrice: null } is read as 40 and null.
 */
const wholeProduct = like(newProduct(), {
  ...shipped,
  ...rewards,
  rewardStamps: number,
  price: number,
  basePrice: number,
  preMarkdownPrice: number,
  inventoryTrackers: listOf(tracker),
  detailMarkdown: listOf(codeBlock),
  activeDiscountCode: anything,
  eligibleRewardRedemption: anything,
  onPurchaseAlertHeading: anything,
  onPurchaseAlertMessage: anything,
  iapIdAppstore: anything,
  iapIdPlaystore: anything,
});
/** Either price stands for the other. What never had one isn't free. */
const product: typeof wholeProduct = (value) => {
  // Has to come first, since null can't be destructured. For a record, asRead answers this null
  // with what is stored.
  if (!isMap(value)) return null;
  // The order matters, because the default of basePrice is the price just found. { price: 40 }
  // gives 40 for both, { basePrice: 40 } as well, and neither gives null for both. Defaults step
  // in for undefined only, so a basePrice stored as null stays null beside a price of 40.
  const { price = value['basePrice'] ?? null, basePrice = price } = value;
  // When nothing had to be filled in, the same object goes on, so that a whole product comes back
  // uncopied. A spread here in every case would break that. The earlier version is not passed
  // along: a product is worked out from its stored value alone.
  return wholeProduct(price === value['price'] && basePrice === value['basePrice'] ? value : { ...value, price, basePrice });
};
/**
 * An empty price is kept apart from a price of 0.
 */
const option = like(newProductOption(), { price: number });
/**
 * A product within a cart line is not read by `product`: a price that is missing here is not taken
 * from basePrice.
 */
const sold = like<SoldProduct>({ title: '', price: 0 }, { ...shipped, ...rewards });
/**
 * The sample is written out by hand, and its empty product is there for the type; the real kind of
 * that field is `sold`, in the second argument. Serves both the cart of a user and the cart in an
 * order.
 */
const line = like<CartLineRecord>(
  { product: {} as SoldProduct, quantity: 0, price: 0, rewardEligible: null, rewardActive: null, discount: 0, tax: 0, done: false },
  { product: sold, discountActive: map },
);
/**
 * One kind for current, archived and users' own orders, so the three can't drift apart. In the
 * sample, the fields after the spread replace those that newOrder made from an empty order. What
 * may be missing from an order, such as paidAt or taxRate, is named in the second argument.
 */
const order = like<OrderRecord>(
  {
    ...newOrder({} as OrderRecord),
    cart: [],
    price: 0,
    notes: null,
    paid: false,
    taxIncluded: 0,
    shippingRequired: false,
    shippingPrice: 0,
  },
  {
    ...person,
    status: text,
    location: text,
    paymentType: text,
    cart: listOf(line),
    time: date,
    paidAt: date,
    inappFeesApplied: number,
    tipIncluded: number,
    taxRate: number,
    shippingMethod: map,
    shippingAddress: map,
    discountCode: map,
  },
);

/**
 * `number` without a colon is a field of that name, read with the kind of the same name. `date`
 * and `text` are used in this way further down. The item stands apart because bookables hold lists
 * of it and a booking holds one.
 */
const item = like<BookableItem>(newClassItem(''), {
  price: number,
  capacity: number,
  number,
  full: flag,
  startTime: date,
  endTime: date,
  availableTimes: listOf(date),
  bookingLength: number,
  postBookingPrepLength: number,
  splitBookingGap: number,
  splitBookingLength: number,
});
/**
 * A new bookable lends its three groups of options as samples for the nested kinds below.
 */
const { eventOptions, ongoingOptions, recurringOptions } = newBookable();
/**
 * The three groups of options have this list in common.
 */
const items = { bookableItems: listOf(item) };
/**
 * The options get kinds of their own, so that dates inside them are converted too: an
 * eventOptions.startTime stored as ISO text is read as a Date. If eventOptions is missing
 * altogether, it is still there after reading, with startTime null and no bookableItems, and code
 * can reach into it without a check.
 */
const bookable = like<BookableRecord>(newBookable(), {
  ...rewards,
  rewardStamps: number,
  groupName: anything,
  secondReminder: anything,
  eventOptions: like(eventOptions, { ...items, startTime: date, endTime: date, eventMaxCapacity: anything }),
  ongoingOptions: like(ongoingOptions, { ...items, recurringUnavailable: maps, limitWeeks: number }),
  recurringOptions: like(recurringOptions, { ...items, calledOff: anything, eventMaxCapacity: anything }),
  bookableItemFilters: listOf(like(newItemFilter(''), {})),
  statusNotifications: maps,
  recurranceConfigs: listOf(
    like(newRule('', ''), { days: maps, price: number, capacity: number, requiredGroups: texts, restrictedGroups: texts }),
  ),
  prohibitBookingXMinsPrior: number,
  allowBookingXMinsAfter: number,
  userCantCancelWithinXDaysPrior: number,
  autoRefundOnUserCancelPercentage: number,
  reservationMaxNumber: number,
});
/**
 * Holds the bookable and the item as they are in the booking, read with the same kinds as
 * elsewhere, so a new field in those kinds applies here too. A startTime that is no date, such as
 * 'soon', becomes null, and a missing bookable becomes one with an empty name.
 */
const booking = like<BookingRecord>(
  {
    bookable: {} as BookableRecord,
    bookableItem: {} as BookableItem,
    cancelledBy: null,
    redeemed: false,
    rewardProgramActive: false,
    startTime: null,
    endTime: null,
    paid: false,
    paidAt: null,
    paymentMethod: null,
    paymentIntentId: null,
    activeDiscountCode: null,
  },
  {
    ...person,
    status: text,
    location: text,
    bookableId: text,
    bookableItemId: text,
    bookableName: text,
    bookable,
    bookableItem: item,
    number,
    startTime: date,
    endTime: date,
    sentAt: date,
    paidAt: date,
    paymentAmount: number,
    activeDiscountCode: map,
    inappFeesApplied: number,
    taxRate: number,
  },
);

const plan = like(newPlan(), { price: number, trial: anything, rewardProgram: anything, rewardProgramNumber: anything });
/**
 * Also read inside subscriptions and their payments, so a change here affects those as well.
 */
const subscribable = like(newSubscribable(), {
  amount: number,
  rewardStamps: number,
  markdownPitch: anything,
  detailMarkdown: listOf(codeBlock),
  plans: listOf(plan),
});
/**
 * `price` is a map here, unlike in a plan, where it is a number. `unpaid` has a kind of its own
 * because its three dates lie one level deeper, where `date` has to be named again.
 */
const subscription = like<SubscriptionRecord>(
  { email: '', firstName: '', lastName: '', subscribable: {} as SubscriptionRecord['subscribable'], manualPause: false },
  {
    ...person,
    status: text,
    location: text,
    planId: text,
    subscribableTitle: text,
    subscribable,
    shippingAddress: map,
    created: date,
    cancelledDate: date,
    price: map,
    unpaid: like<Arrears>({ amount: 0, currency: '' }, { since: date, next: date, ends: date }),
  },
);
/**
 * Lets the nested types below be named by their place in the payment record, so they follow that
 * type when it changes.
 */
type Invoice = SubscriptionPaymentRecord['invoice'];
const charged = like<Invoice['data']['object']>({ amount_paid: 0, amount_due: 0 }, {});
/**
 * The amounts lie at invoice.data.object, so there is one kind for each step on the way; without
 * the middle ones the numbers in `charged` would not be reached.
 */
const payment = like<SubscriptionPaymentRecord>(
  { subscription: {}, invoice: {} as Invoice },
  {
    subscription,
    subscribable,
    date,
    status: text,
    location: text,
    taxRate: number,
    refundedAmount: number,
    invoice: like<Invoice>({ data: {} as Invoice['data'] }, { data: like<Invoice['data']>({ object: {} as never }, { object: charged }) }),
  },
);

/**
 * Used for the present and the former items of a form, which are therefore read alike. `value` has
 * no single kind, so it is not made into text or a number.
 */
const formFields = listOf(
  like(newField(''), {
    configurations: maps,
    value: anything,
    conditionalRequiredValue: anything,
    reviewedSatisfied: flag,
    requiredGroups: texts,
    restrictedGroups: texts,
  }),
);
/**
 * Stands before `submission`, which contains a whole form. `status` is left open here, while
 * orders, bookings and subscriptions read theirs as text.
 */
const form = like(newForm(), {
  items: formFields,
  formerItems: formFields,
  itemGroups: maps,
  status: anything,
  restrictSubmissionNo: number,
  restrictOnePerDays: number,
  object_limit: number,
  object_filters: maps,
});
/**
 * The form inside goes through the same kind as a form by itself, so its fields are complete in
 * submissions as well.
 */
const submission = like(newSubmission(), { submissionTime: date, receivedAt: date, form });

/**
 * The two lists of toggle times hold numbers, and an empty list in a new interval can't show that.
 */
const interval = like(newInterval(''), {
  completeTime: date,
  displayMessageOnlyXTimes: number,
  toastDuration: number,
  utilityToggleTimes: listOf(number),
  featureToggleTimes: listOf(number),
});
/**
 * Takes its ctas through the same kind as a page does.
 */
const sequence = like(newSequence(), { intervals: listOf(interval), ctas: listOf(cta) });
/**
 * Stands apart because a reminder holds one too, as its noteTemplate.
 */
const note = like(newNote(), { date, completedAt: date, archivedAt: date });
/**
 * The nested part is taken out to be the sample of its own kind, and is put back into the sample
 * for users/reminders. `recurrance` is the name of the field in the records, so its spelling has
 * to stay; `recurrence` is just the kind made from it.
 */
const { recurrance, ...reminder } = newReminder();
const recurrence = like(recurrance, { weekly: number, monthly: number });
/**
 * The orderStatus of the checkout settings and the subscriptionPaymentStatus of the subscription
 * settings are both such lists.
 */
const steps = listOf(like(newStatusStep(), {}));
const media = like(newMedia(), { onlyGroups: anything, file: anything });

/** Members don't get the codes. */
const { discountCodes: _codes, ...termsOfSale } = newCheckoutSettings();

/** What staff keep in collections. */
const kept: Record<keyof typeof features, [collection: Kind<Data>, item: Kind<Data>]> = {
  products: [like(newProductCollection(), {}), product],
  bookables: [like(newBookableCollection(), {}), bookable],
  subscribables: [like(newSubscribableCollection(), {}), subscribable],
  forms: [like(newFormCollection(), {}), form],
  sequences: [like(newSequenceGroup(), {}), sequence],
  pages: [like(newContentContainer(), { ...whoSees, publicationDate: date, backgroundAngle: anything, backgroundOpacity: anything }), page],
  counters: [
    like(newRewardProgramGroup(), {}),
    like(newRewardProgram(), {
      requiredStamps: number,
      leaderboardLength: number,
      levels: listOf(like(newLevel(), { lowerNumber: number, upperNumber: number })),
      rewardProgramAssetConfigs: listOf(like(newRewardRule('earner'), { earns: number, claimCost: number, claimDiscount: number })),
    }),
  ],
  notebooks: [like(newNotebookCollection(), {}), like(newNotebook(), { ...whoSees, limit: number })],
  segments: [like(newSegmentCollection(), {}), like(newSegment(), whoSees)],
};
/**
 * Makes two entries from each feature, one for its collections and one for its items. The keys
 * come from the paths in `features` through kindName, just as asRead makes them, so a path changed
 * there needs no change here. In `kinds` these entries come first, and one written out below under
 * the same key would replace them.
 */
const keptKinds = Object.entries(kept).flatMap(([name, [collection, item]]) => {
  // These `items` hide the constant of that name above, which belongs to bookables.
  const { collections, items } = features[name as keyof typeof features];
  // Without `as const` a pair would be typed as an array of mixed values, and the name and the
  // kind could not be told apart by place.
  return [[kindName(collections.path), collection] as const, [kindName(items.path), item] as const];
});

/** By the names of the collections on the way to a record. The app reads the theme before it has these. */
const kinds: Record<string, Kind<Data>> & { theme?: never } = {
  ...Object.fromEntries(keptKinds),
  'products/inventory': like<Data>({}, { date, number, trackerIds: texts }),
  'productOptions/productOptions': option,
  'shipping/shippingMethods': like(newShippingMethod([]), {
    price: number,
    adaptivePriceMin: number,
    adaptivePriceMax: number,
    freeShippingPriceHurdle: number,
  }),
  'users/cart': line,
  'users/shippingAddresses': like(newShippingAddress(), { postcode: anything }),
  orders: order,
  ordersArchive: order,
  'users/orders': order,
  checkoutSettings: like<CheckoutSettings>(termsOfSale, {
    orderStatus: steps,
    surchage: number,
    percentage: number,
    minimum: number,
    shippingAddressConfig: map,
    tipSuggestions: listOf(number),
    discountCodes: listOf(like(newDiscountCode(), { fixedDiscount: number, percentage: number, expiryDate: date })),
    abn: anything,
    bsb: anything,
    accountNumber: anything,
  }),

  formerBookables: bookable,
  bookingPlaceholders: like({ ...newPlaceholder('', { start: new Date(), end: new Date() }) }, { color: map, meta: map }),
  bookings: booking,
  bookingsArchive: booking,
  'users/bookings': booking,

  subscribables: like(newSubscriptionSettings(), { subscriptionPaymentStatus: steps }),
  subscriptions: subscription,
  'users/subscriptions': subscription,
  subscriptionPayments: payment,
  subscriptionPaymentsArchive: payment,

  formSubmissions: submission,
  formSubmissionArchive: submission,
  'users/forms': submission,

  'users/sequenceCompletions': like<SequenceCompletionRecord>(
    { sequence: {} as SequenceCompletionRecord['sequence'] },
    { sequence, start: date, end: date, project: anything, note: anything, associatedNote: map },
  ),

  pages: codeBlock,
  media,

  'rewardPrograms/programs/leaderboard': like<LeaderboardEntryRecord>({ number: 0 }, { time: date, name: text, image: text }),
  'users/rewardlogs': like<RewardLogRecord>({ amount: 0 }, { time: date, message: text, editorName: text, note: text }),

  'users/customerNotes': note,
  'users/reminders': like(
    { ...reminder, recurrance },
    {
      recurrance: recurrence,
      local: map,
      time: date,
      since: date,
      notAfter: date,
      runOccurances: number,
      completions: listOf(date),
      dynamicData: anything,
      noteTemplate: note,
      endedWith: map,
    },
  ),

  'users/groups': like<MembershipRecord>({ name: '' }, {}),

  engagers: like(
    newEngager(() => ''),
    { reactions: maps, ratingsTotalNumber: number },
  ),
  engagements: like<EngagementRecord>({ displayName: '' }, { createdAt: date, share: flag, comment: text, profileImage: text }),
  interactorConfigs: like(newInteractorConfig(), {}),
  interactions: like<InteractionRecord>({ senderName: '' }, { time: date, title: text, text, senderProfileImage: text }),
  interactorStatus: like<InteractorStatusRecord>({ participants: [], typing: [], lastSeen: [] }, { lastSeen: maps }),
  relators: like(newRelator(), {
    permissions: listOf(like(newPermission(''), {})),
    assignments: listOf(like(newAssignment(''), {})),
  }),

  'location/locations': like(newLocation('UTC'), {
    address: like(newLocation('UTC').address, { postcode: anything }),
    distance: number,
    taxRate: number,
    formerTax: anything,
    formerRates: anything,
    openingHours: maps,
    openingHoursSplits: anything,
    allowManualSelectOnlyWithinXKms: number,
    autoSetIfOnlyWithinXKms: number,
  }),
  news: like(newNotification(), {
    scheduledTime: date,
    contentAfterDate: date,
    contentTime: number,
    days: number,
    rewardLowerLimit: number,
    rewardUpperLimit: number,
  }),
  autoprocessors: like(newAutoprocessor(), { processTemplates: listOf(like(newProcessTemplate(), {})) }),
  'config/webhooks': like(newWebhook(), {}),
  trackedChanges: like<Data>({ type: '', operation: '', path: '' }, { date, staffUid: text, old: map, new: map }),

  // the maker has some, too
  users: like<UserRecord>(
    {},
    {
      email: text,
      firstName: text,
      lastName: text,
      phone: text,
      phoneHome: text,
      photo: text,
      activeLocation: text,
      signedUp: date,
      lastPurchase: date,
      typedNames: map,
    },
  ),
  'users/support': like<SupportMessageRecord>({}, { messageContent: anything, sentAt: date }),
  osSupportRequests: like<SupportRequestRecord>({ unseenNoBadge: 0 }, { lastMessageAt: date }),
  'users/staffNotes': like(newStaffNote(), {}),
  'users/staffTasks': like(newStaffTask(), { dueTime: date, subtasks: maps, notes: maps }),
};

/**
 * A stored record as everybody reads it, whoever has written it: another system, a script of staff, an import or an older version. What
 * it lacks is empty, and each value is of the right kind. What is stored stays as it is.
 */
export function asRead(path: string, stored: Data, earlier?: Earlier): Data {
  // For users/a/bookings/b the key is users/bookings. `earlier` is handed on to the kind; with it
  // the result has to be the same as without it.
  const kind = kinds[kindName(path)];
  // Falls back twice: when the table has no kind for the path, as with custom/display/pets/a, and
  // when the kind gives null. In both cases the stored object itself is returned, so a caller must
  // not take the result for a copy that it may change.
  return kind?.(stored, earlier) ?? stored;
}

/**
 * Keeps the parts at even places, counted from 0, which are the names of collections; those
 * between are the ids of documents. bookables/bookables/bookables/a becomes bookables/bookables.
 * The path of a collection gives the same key as that of a record in it, since the id at the end
 * has an odd place: users/a/cart and users/a/cart/b both become users/cart. That is why the paths
 * in `features` and those of records can meet in one table.
 */
function kindName(path: string) {
  return path
    .split('/')
    .filter((_, place) => place % 2 === 0)
    .join('/');
}
