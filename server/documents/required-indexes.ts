import type { Condition, QuerySpec } from '#domain/documents';

const ask = (collection: string, same: string[], order?: string, more: Condition[] = []): QuerySpec => ({
  collection,
  where: [...same.map((field): Condition => ({ field, op: '==', value: '' })), ...more],
  order: order ? [{ field: order, direction: 'desc' }] : [],
  limit: 1,
});

/**
 * What the app asks of records that grow for ever. The indexes for it are there from the first day and stay.
 * All others are made when a query has taken long.
 */
export const requiredIndexes: QuerySpec[] = [
  ask('trackedChanges', [], 'date'),
  ask('trackedChanges', ['path'], 'date'),
  // Members find what is theirs.
  ask('bookings', ['uid']),
  ask('orders', ['uid']),
  ask('subscriptions', ['uid']),
  ask('subscriptionPayments', ['uid']),
  ask('formSubmissions', ['uid']),
  // What is taken of a class, and of a calendar.
  ask('bookings', ['bookableId', 'bookableItemId', 'status']),
  ask('bookings', ['bookableId', 'status'], 'startTime'),
  ask('bookingPlaceholders', ['bookable'], 'end'),
  // A week of all calendars.
  ask('bookings', ['status'], 'startTime', [{ field: 'bookableId', op: 'in', value: [''] }]),
  // What is said in a room and to a message, and what somebody has said.
  ask('interactions', ['interactorId'], 'time'),
  ask('interactions', ['senderUid'], 'time'),
  ask('engagements', ['subjectId']),
  ask('engagements', ['subjectId', 'reactionId'], 'createdAt'),
  ask('engagements', ['uid'], 'createdAt'),
  // Whose payment the card service tells of.
  ask('subscriptions', ['subscriptionId']),
  ask('subscriptions', ['customerId']),
  ask('cardSubscriptions', ['uid']),
  ask('users', ['stripeCustomerId']),
  // Staff have one location's queue before them.
  ask('orders', ['location'], 'time'),
  ask('bookings', ['location', 'bookableId'], 'startTime'),
  ask('formSubmissions', ['location'], 'submissionTime'),
  ask('subscriptions', ['location'], 'created'),
  ask('subscriptionPayments', ['location'], 'date'),
  // What happened in a period.
  ask('bookingsArchive', [], 'startTime'),
  ask('ordersArchive', [], 'time'),
  ask('formSubmissionArchive', [], 'submissionTime'),
  ask('subscriptions', [], 'created'),
  ask('subscriptions', [], 'cancelledDate'),
  // What members have been told, newest first.
  ask('news', ['status'], 'date'),
  // Who waits for an answer, and where.
  ask('osSupportRequests', ['uid']),
  ask('osSupportRequests', ['activeLocation']),
  // What costs something else from now on.
  { ...ask('cart', ['product.id']), group: true },
  // Who hears of what is new at a location.
  { ...ask('groups', ['id']), group: true },
  // What staff have to do.
  { ...ask('staffTasks', ['complete'], 'dueTime'), group: true },
  // The steps of a rule that staff delete.
  { ...ask('reminders', ['automation']), group: true },
  // Whom staff look for.
  ask('users', [], 'lastActive'),
  ask('users', [], 'lastPurchase'),
  ask('users', [], 'signedUp'),
  ask('users', ['firstName', 'lastName']),
  ...['firstName', 'lastName', 'phone', 'email', 'staffOwnerId', 'teamOwnerId'].map((field) => ask('users', [field])),
  { ...ask('contentEngagement', ['id']), group: true },
  // Whoever deletes the account leaves them all.
  { ...ask('leaderboard', ['uid']), group: true },
];
