import type { Condition, QuerySpec } from '#domain/documents';

const ask = (collection: string, same: string[], order?: string, more: Condition[] = []): QuerySpec => ({
  collection,
  where: [...same.map((field): Condition => ({ field, op: '==', value: '' })), ...more],
  order: order ? [{ field: order, direction: 'desc' }] : [],
  limit: 1,
});

/**
 * Database indexes that exist from the start, for queries on collections that grow for ever. All others are built when a query was slow.
 */
export const requiredIndexes: QuerySpec[] = [
  ask('trackedChanges', [], 'date'),
  ask('trackedChanges', ['path'], 'date'),
  // Members' own records.
  ask('bookings', ['uid']),
  ask('orders', ['uid']),
  ask('bookingsArchive', ['uid']),
  ask('ordersArchive', ['uid']),
  ask('subscriptions', ['uid']),
  ask('subscriptionPayments', ['uid']),
  ask('subscriptionPaymentsArchive', ['uid']),
  ask('formSubmissions', ['uid']),
  // Whether somebody has ever paid.
  ...['orders', 'bookings', 'ordersArchive', 'bookingsArchive'].map((collection) => ask(collection, ['uid', 'paid'])),
  // What somebody has booked already, and has paid together.
  ask('bookings', ['uid', 'bookableId', 'bookableItemId']),
  ask('bookings', ['uid', 'paymentIntentId']),
  // Occupancy of a class and of a calendar.
  ask('bookings', ['bookableId', 'bookableItemId', 'status']),
  ask('bookings', ['bookableId', 'status'], 'startTime'),
  ask('bookingPlaceholders', ['bookable'], 'end'),
  // A week of all calendars.
  ask('bookings', ['status'], 'startTime', [{ field: 'bookableId', op: 'in', value: [''] }]),
  // Messages of a room, replies to a message, everything by one person, and their rooms.
  ask('interactions', ['interactorId'], 'time'),
  ask('interactions', ['senderUid'], 'time'),
  ask('interactorStatus', [], undefined, [{ field: 'participants', op: 'array-contains', value: '' }]),
  ask('engagements', ['subjectId']),
  ask('engagements', ['subjectId', 'reactionId'], 'createdAt'),
  ask('engagements', ['uid'], 'createdAt'),
  // What somebody has begun to pay.
  ask('cardPayments', ['uid'], 'begunAt'),
  // The subscription that an event of the card service is about.
  ask('subscriptions', ['subscriptionId']),
  ask('subscriptions', ['customerId']),
  ask('cardSubscriptions', ['uid']),
  // The payment that an invoice is about.
  ask('subscriptionPayments', ['invoice.data.object.id']),
  ask('subscriptionPaymentsArchive', ['invoice.data.object.id']),
  ask('users', ['stripeCustomerId']),
  // A location's queue.
  ask('orders', ['location'], 'time'),
  ask('bookings', ['bookableId'], 'startTime'),
  ask('bookings', ['bookableId', 'bookableItemId'], 'startTime'),
  ask('formSubmissions', ['location'], 'submissionTime'),
  ask('subscriptions', ['location'], 'created'),
  ask('subscriptionPayments', ['location'], 'date'),
  // What stands at one of its steps.
  ask('orders', ['location', 'status'], 'time'),
  ask('formSubmissions', ['location', 'status'], 'submissionTime'),
  ask('subscriptions', ['location', 'status'], 'created'),
  ask('subscriptions', ['location', 'subscribableId'], 'created'),
  ask('subscriptions', ['location', 'status', 'subscribableId'], 'created'),
  ask('subscriptionPayments', ['location', 'status'], 'date'),
  // Who subscribes to one of these.
  ask('subscriptions', ['status'], undefined, [{ field: 'subscribableId', op: 'in', value: [''] }]),
  // Reports on a period.
  ask('bookingsArchive', [], 'startTime'),
  ask('ordersArchive', [], 'time'),
  ask('formSubmissionArchive', [], 'submissionTime'),
  ask('subscriptions', [], 'created'),
  ask('subscriptions', [], 'cancelledDate'),
  // News, newest first.
  ask('news', ['status'], 'date'),
  ask('news', ['status'], 'sentAt'),
  // Open support requests.
  ask('osSupportRequests', ['uid']),
  ask('osSupportRequests', ['activeLocation']),
  // Carts with a product whose price has changed.
  { ...ask('cart', ['product.id']), group: true },
  // Members of a group.
  { ...ask('groups', ['id']), group: true },
  // Open tasks.
  { ...ask('staffTasks', ['complete'], 'dueTime'), group: true },
  // Reminders of an automation.
  { ...ask('reminders', ['automation']), group: true },
  // What is put away with a deleted one.
  { ...ask('reminders', ['endedWith.path']), group: true },
  // Searching for people.
  ask('users', [], 'lastActive'),
  ask('users', [], 'lastPurchase'),
  ask('users', [], 'signedUp'),
  ask('users', [], undefined, [{ field: 'searchTexts', op: 'array-contains-any', value: [''] }]),
  ...['firstName', 'lastName', 'phone', 'email', 'staffOwnerId', 'teamOwnerId'].map((field) => ask('users', [field])),
  { ...ask('contentEngagement', ['id']), group: true },
  // A deleted account leaves all leaderboards.
  { ...ask('leaderboard', ['uid']), group: true },
];
