/** Webhooks: calls to other systems (hooks), and data from them (endpoints). */

export const webhooksPath = 'config/tuvo/webhooks';

/** Where outside senders post, below the address of the cloud functions. */
export const dataEndpointPath = 'stripeExpressApp/webhooks/endpoints/data';

/** `config/tuvo/webhooks/{id}`, as far as members know of it. Automations and reminders call those of the asset "reminder". */
export interface WebhookName {
  id: string;
  name: string | null;
  asset: string | null;
}

/** The whole record: an address that hears of events (a hook), or an entry for data from outside (an endpoint). */
export interface WebhookRecord {
  id: string | null;
  type: 'hook' | 'endpoint';
  name: string | null;
  asset: HookAsset | null;
  point: 'import_data' | null;
  url: string | null;
  /** Hooks carry it with each call, and senders name it to an endpoint. Otherwise it is for staff's eyes only. */
  password: string | null;
  /** An `EndpointImportRequest` as JSON. */
  importData: string;
}

export const newWebhook = (): WebhookRecord => ({
  id: null,
  type: 'hook',
  name: null,
  asset: null,
  point: null,
  url: null,
  password: null,
  importData: '',
});

const person = ['uid', 'name', 'email'] as const;
const booked = ['booking_id', 'bookable_id', 'bookable_name', 'item_id', 'item_name'] as const;
const paid = ['price', 'payment_method'] as const;
const steps = ['status_new', 'status_old'] as const;
const times = ['start_time', 'end_time'] as const;
const filled = ['form_id', 'form_name', 'form_items'] as const;
const booking = [...person, 'location_id', ...booked, ...times, ...paid] as const;

/** What a hook of each asset carries, in this order. Receivers are built with it. The `password` stands at the end of each. */
export const hookKeys = {
  user: person,
  booking_confirmed: booking,
  booking_cancelled: booking,
  booking_written: [...person, 'location_id', ...booked, ...steps, ...times, 'old_start_time', 'old_end_time', ...paid],
  order_received: [...person, 'location_id', 'order_id', 'products', ...paid],
  support: [...person, 'message'],
  feedback: [...person, 'location_id', 'feedback_id', 'feedback'],
  form_received: [...person, 'location_id', 'submission_id', ...filled],
  reminder: ['name', 'firstName', 'lastName', 'email', 'phone'],
  order: [...person, 'location_id', 'order_id', ...steps, 'products', ...paid],
  form: [...person, 'location_id', 'submission_id', ...steps, ...filled],
} as const;
export type HookAsset = keyof typeof hookKeys;
export type HookPayload<A extends HookAsset> = Record<(typeof hookKeys)[A][number], unknown>;

/** How "booking_confirmed" and "booking_cancelled" write their times, on local clocks. "booking_written" has ISO 8601 in UTC. */
export const hookTimeFormat = 'DD-MMM-YYYY HH:mm:ss';

/** What is posted to an endpoint. */
export interface EndpointImportRequest {
  /** May hold "{uid}", which stands for the member with the `userEmail`. */
  path: string;
  userEmail: string;
  data: unknown;
  dataType: 'raw' | 'notification' | 'user_group' | 'user_record' | 'bookable_placeholder';
  importType: 'add' | 'update' | 'delete' | 'set';
}
