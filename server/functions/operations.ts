/*
 * Lists calls as pairs of method and path, without the code that answers them. The paths have no
 * slash in front, as in the keys of the map in `functions.ts`, so an entry must match the path of
 * its function exactly.
 */
import type { CloudFunction } from '../business.ts';

/**
 * A function may leave out its method, which then means POST. Here it has to be written.
 */
type Method = NonNullable<CloudFunction['method']>;

/** Everything that apps call. What nobody has added yet answers that it isn't built. */
export const operations: [Method, string][] = [
  ...under('stripe', ['/intents/create', '/methods/list', '/subscribe', '/refund', '/intents/payment/pos']),
  ['GET', 'stripeExpressApp/customer'],
  ['GET', 'stripeExpressApp/charges/getUser'],
  ['PUT', 'stripeExpressApp/unsubscribe'],
  ...under('stripeExpressApp', [
    '/createCustomer',
    '/createProspectCustomer',
    '/retrieveSubordinateCustomer',
    '/charges/refund',
    '/charges/getAll',
    '/charges/getAllBetween',
    '/charges/getUser/staff',
    '/invoice',
    '/product/add',
    '/product/addplan',
    '/subscription/retrieve',
    '/subscribe/edit',
    '/webhook/add',
    '/webhook/subscription/payment_succeeded',
    '/webhook/subscription/payment_failed',
    '/product/inventory',
    '/webhooks/endpoints/create_user',
    '/users/checkPasswordUnknown',
    '/user/delete',
    '/users/changeEmail',
    '/users/exchangeuids',
    '/users/get',
    '/users/getByLastActive',
    '/users/getByEngagement',
    '/users/getByReward',
    '/users/getByCart',
    '/autoprocess',
    '/autoprocess/remove',
    '/bookings/check',
    '/bookings/class/check',
    '/bookables/update',
    '/booking/computeClassAvailabilities',
    '/booking/computeEventAvailabilities',
    '/booking/computeCalendarAvailabilities',
    '/test/notifications',
    '/webhooks/endpoints/data',
  ]),
];

/**
 * Joins without adding a slash, so the paths must begin with one: `stripe` and `/refund` give
 * `['POST', 'stripe/refund']`. Calls with other methods are written out in full above.
 */
function under(group: string, paths: string[]): [Method, string][] {
  return paths.map((path) => ['POST', group + path]);
}
