import { firstValueFrom, throwError } from 'rxjs';
import type { Observable } from 'rxjs';
import type { LeftByHand } from '#domain/bookings';
import type { DiscountAnswer, DiscountCode, DiscountPlace } from '#domain/discounts';
import type { Data } from '#domain/documents';
import type { NotificationRecord, Reach } from '#domain/notifications';
import {
  type ChosenCard,
  type IntentCreateResponse,
  type OpenPayment,
  type PayingCards,
  type PlanChange,
  type Refunding,
  type StripeCharge,
  type StripeCustomer,
  type StripeInvoice,
  type StripeList,
  type StripePaymentMethod,
  type StripeSubscription,
  type UnusedPayment,
  tooMuchAtOnce,
} from '#domain/payments';
import type { Refundable } from '#domain/refunds';
import type { RewardMessage } from '#domain/rewards';
import type { Role } from '#domain/roles';
import type { UserRecord } from '#domain/user-records';
import { encode } from '#domain/encoding';

import type { ApiError } from './cloud-call.ts';
import type { HeldRecords } from './held-records.ts';

interface SubscribedFor {
  /** Several may sell the same plan, and people can have each of them. */
  subscribableId?: string;
  recordId?: string;
  /** Staff have said that somebody shall have it twice. */
  anyway?: boolean;
  /** The card's owner is there, and can answer what its bank asks. Then a payment may be left open. */
  ownerAnswers?: true;
}

export interface PaidAtTill {
  bookingId?: string;
  saleId?: string;
  location?: string | null;
  /** The card's owner is there, and can answer what its bank asks. */
  ownerAnswers?: true;
  /** They have answered, or left. */
  answered?: true;
}

export interface GivenRole {
  uid: string;
  role: Role;
  /** The address by which a list has led to them, if it names one. */
  email?: string | null;
}

/** Who may be a stranger that signed up with the address of somebody else. */
export interface UnsurePerson {
  uid: string;
  name: string;
  email: string;
}

export interface CloudCalls {
  get<T>(path: string): Observable<T>;
  post<T>(path: string, body?: Data): Observable<T>;
  put<T>(path: string, body: Data): Observable<T>;
}

/**
 * The client of all cloud functions, one line each. Those that return a promise are called at once, those that return an observable when
 * it is subscribed to. Amounts are in cents.
 */
export abstract class CloudOperations {
  protected abstract readonly cloud: CloudCalls;
  /** Where the provider and the app reach most operations. */
  abstract readonly api: string;
  protected abstract currencyOf(locationId: string): string | undefined;

  private readonly card = <T = Data>(path: string, body: Data) => firstValueFrom(this.cloud.post<T>(`stripe/${path}`, body));
  private readonly post = <T = Data>(path: string, body: Data = {}) => this.cloud.post<T>(`stripeExpressApp/${path}`, body);

  // cards
  /** The payment is in the currency of this location, else of the person's own. */
  getIntentForElements = (uid: string, amount = 0, location?: string) =>
    this.card<IntentCreateResponse>('intents/create', { uid, amount, location });
  /** Tells the backend that somebody has paid. Only then can a record name the payment. */
  paymentMade = (paymentIntentId: string) => this.card<{ paid: boolean }>('intents/made', { paymentIntentId });
  /** What the signed-in person has paid lately, and can still buy with. */
  unusedPayments = () => this.card<UnusedPayment[]>('intents/unused', {});
  getMethods = (uid: string) => this.card<StripeList<StripePaymentMethod>>('methods/list', { uid });
  removeCard = (paymentMethodId: string) => this.card('methods/remove', { paymentMethodId });
  /** `recordId` makes it idempotent. */
  subscribe = (uid: string, paymentMethodId: string, planId: string, what: SubscribedFor = {}) =>
    this.card<StripeSubscription & { openPayment?: OpenPayment | null }>('subscribe', { uid, paymentMethodId, planId, ...what });
  /**
   * Charges a saved card: once for a `bookingId`, which is paid by it, or for a `saleId` that is stored afterwards. With an `openPayment`,
   * its owner has to pay first.
   */
  posPaymentConfirmation = (uid: string, amount: number, paymentMethodId: string, what: PaidAtTill = {}) =>
    this.card<{ id: string; openPayment?: OpenPayment }>('intents/payment/pos', { uid, amount, paymentMethodId, ...what });
  /** Calls off a sale that isn't going to be stored. What was charged for it goes back by itself. */
  returnPosPayment = (saleId: string) => this.card('intents/payment/pos/return', { saleId });

  // customers of the card provider
  getCustomer = () => this.cloud.get<StripeCustomer>('stripeExpressApp/customer/');
  createCustomer = () => this.post('createCustomer');
  createProspectCustomer = (user: Data) => this.post('createProspectCustomer', { user });
  getSubordinateCustomer = (uid: string) => this.post<StripeCustomer>('retrieveSubordinateCustomer/', { uid });

  // the business's own account at the card provider
  /** Unless it `moves` to another account, keys of one aren't stored, and the answer says what `stays` at the old one. */
  setCardKeys = (publishableKey: string, secretKey: string, moves: boolean, password?: string) =>
    this.post<{ stays?: string }>('keys', { publishableKey, secretKey, moves, password });

  // charges
  listCharges = (startingAfter?: string) => this.post<StripeList<StripeCharge>>('charges/getAll', { startingAfter });
  listChargesDateRestricted = (gte: number, lte: number, startingAfter?: string) =>
    this.post<StripeList<StripeCharge>>('charges/getAllBetween', { gte, lte, startingAfter });
  listCustomerCharges = () => this.cloud.get<StripeList<StripeCharge>>('stripeExpressApp/charges/getUser');
  listCustomerChargesStaff = (uid: string) => this.post<StripeList<StripeCharge>>('charges/getUser/staff', { uid });
  getInvoice = (invoiceId: string) => this.post<StripeInvoice>('invoice', { invoiceId });

  // sales
  /**
   * Dry run before a payment: why these records couldn't be stored, or null. Reserves what they contain for this person, ten minutes at
   * most.
   */
  checkSale = (kind: 'orders' | 'bookings', records: readonly Data[], amount: number) =>
    firstValueFrom(this.post<{ message: string | null }>('sales/check', { kind, amount, records: encode(records) })).catch(
      (error: ApiError) => {
        // it was too large even to be asked about
        if (error.status === 413) return { message: tooMuchAtOnce };
        throw error;
      },
    );
  leaveSale = () => firstValueFrom(this.post('sales/left'));
  refunding = (kind: Refundable, { id, uid }: Data) => firstValueFrom(this.post<Refunding>('sales/refunding', { kind, id, uid }));
  /**
   * Refunds this amount, to the card if one was used, and notes it in every copy of the record. `refundedAmount` is what this person has
   * seen so far.
   */
  refundSale = (kind: Refundable, { id, uid, refundedAmount }: Data, amount: number) =>
    firstValueFrom(this.post('sales/refund', { kind, id, uid, refunded: refundedAmount ?? 0, amount }));

  // discount codes
  claimDiscountCode = (code: string, place: DiscountPlace) => this.post<DiscountAnswer>('discounts/claim', { code, ...place });
  automaticDiscountCode = (place: DiscountPlace) => this.post<{ code: DiscountCode | null }>('discounts/automatic', { ...place });

  // stamps
  earnForStored = (kind: string, id: string, uid: string) => this.post<{ messages: RewardMessage[] }>('rewards/stored', { kind, id, uid });
  /** `isIn` says whether it has let somebody into the segment. */
  earnForPress = (page: string, element: string | null, segment: string | null = null, asGuest = false) =>
    this.post<{ messages: RewardMessage[]; isIn: boolean }>('rewards/pressed', { page, element, segment, asGuest });
  /** With a message staff find it in the member's log. What is tried again with the same `id` counts once. */
  addStamps = (uid: string, programs: readonly string[], stamps: number, message?: string, id?: string) =>
    this.post<{ isRepeated: boolean }>('rewards/add', { uid, programs, stamps, message, id });

  // plans and subscriptions
  createProduct = (name: string) => this.post('product/add', { name });
  addProductPricingPlan = (productid: string, interval: string, amount: number, nickname: string, locationId: string) => {
    const currency = this.currencyOf(locationId);
    if (!currency) return throwError(() => ({ status: 0, message: 'There is no such location.', error: {} }));
    return this.post('product/addplan', { productid, currency, interval, amount, nickname });
  };
  fetchSubscription = (subscriptionId: string) => this.post('subscription/retrieve', { subscriptionId });
  /** What pays for a subscription, and what is still to be paid, as after a card was refused. */
  payingCards = (subscriptionId: string) => firstValueFrom(this.post<PayingCards>('subscription/open', { subscriptionId }));
  /** From now on this saved card pays, and at once what is open. */
  chooseCard = (subscriptionId: string, paymentMethodId: string) =>
    firstValueFrom(this.post<ChosenCard>('subscription/card', { subscriptionId, paymentMethodId }));
  /** What `editPlan` charges at once, if it gets the same `date`. */
  costOfPlan = (subscriptionId: string, newPlanId: string, oldPlanId: string, prorationBehaviour: string) =>
    firstValueFrom(this.post<PlanChange>('subscribe/cost', { subscriptionId, newPlanId, oldPlanId, prorationBehaviour }));
  editPlan = (subscriptionId: string, newPlanId: string, oldPlanId: string, prorationBehaviour: string, date?: number) =>
    this.post('subscribe/edit', { subscriptionId, newPlanId, oldPlanId, prorationBehaviour, date });
  /** What whoever ends it reads before, a line each. */
  whatEnds = (id: string) => firstValueFrom(this.post<{ told: string[] }>('unsubscribe/cost', { id }));
  /** Ends the subscription with this `id`. */
  unsubscribeToPlan = (planId: string, customerId: string, id: string) =>
    this.cloud.put('stripeExpressApp/unsubscribe', { planId, customerId, id });
  addWebhook = (path: string, events: string[]) =>
    this.post<{ secret: string }>('webhook/add', { url: this.api + path, enabled_events: events });

  // people
  addUserPasswordUnset = (user: Data, source = 'manual') => this.post<{ uid: string }>('webhooks/endpoints/create_user', { user, source });
  checkUserPasswordUnset = (email: string) => this.post<boolean>('users/checkPasswordUnknown', { email });
  deleteUser = (uid: string, password?: string) => this.post('user/delete', { uid, password });
  /** What staff have built in the app. Tells which kinds are left. */
  deleteAll = (password?: string) => this.post<{ left: string[] }>('deleteAll', { password });
  /** Those of a list who are `unsure` get none yet. */
  giveRoles = (given: readonly GivenRole[], password?: string, fromList = false) =>
    this.post<{ unsure: UnsurePerson[] }>('users/giveRoles', { given, password, fromList });
  /** Phone numbers as they are dialled from everywhere, by how people of this location type them. Null for what is none. */
  internationalPhones = (phones: readonly string[], location: string | null) =>
    this.post<(string | null)[]>('users/internationalPhones', { phones, location });
  exchangeUidsForUsers = (uids: string[]) => this.post<UserRecord[]>('users/exchangeuids', { uids });
  /** Those among them whose money has ever come in here. */
  havePaid = (uids: readonly string[]) => firstValueFrom(this.post<string[]>('users/havePaid', { uids }));
  getUsersByGroup = (gid: string) => this.post<string[]>('users/get', { gid });
  getUsersLastActiveBefore = (days: number) => this.post<string[]>('users/getByLastActive', { days });
  getUsersEngagement = (id: string, time: number, date: Date | null) => this.post<string[]>('users/getByEngagement', { id, time, date });
  getUsersRewards = (id: string, lowerLimit: number, upperLimit: number) =>
    this.post<string[]>('users/getByReward', { id, lowerLimit, upperLimit });
  getUsersCart = () => this.post<string[]>('users/getByCart');
  /** With the same `key` it is added once, however often that is tried. */
  addAutoprocess = (uid: string, process: Data, key?: string) => this.post('autoprocess', { uid, process, ...(key && { key }) });
  removeAutoprocess = (uid: string, processId: string) => this.post('autoprocess/remove', { uid, processId });

  // bookings, stock and messages
  /** The booking with this id isn't counted. */
  checkBooking = (bookable: Data, item: Data, time: unknown, bookingId?: string) =>
    this.post<{ allow: boolean; message: string }>('bookings/check', { bookable, item, time, bookingId });
  /** Whether a group of this size would be confirmed. Works for events, too. */
  checkBookingClass = (bookableId: string, bookableItemId: string, number = 1) =>
    this.post<{ status: 'confirmed' | 'request'; numberConfirmed: number }>('bookings/class/check', { bookableId, bookableItemId, number });
  /** What speaks against each of these, which staff are about to sell together. */
  bookingProblems = (uid: string | null, bookings: readonly Data[]) =>
    firstValueFrom(this.post<(string | null)[]>('bookings/till/check', { uid, bookings }));
  /** Disables dates of a class, or all of a bookable, and cancels for everybody. Gives whom staff have to tell or pay back themselves. */
  callOff = (bookableId: string, dates: readonly string[] | null, keepsBookings = false) =>
    firstValueFrom(this.post<{ byHand: LeftByHand[] }>('bookings/callOff', { bookableId, dates, keepsBookings }));
  updateBookables = () => this.post('bookables/update');
  checkInventory = (cart: Data[], activeLocation: string) => this.post<Data[]>('product/inventory', { cart, activeLocation });
  heldRecords = (path: string, name?: string, into?: string) =>
    firstValueFrom(this.post<HeldRecords>('records/held', { path, name, into }));
  /** What doesn't come along with a record that was merged, once it is brought back. */
  returningRecords = (path: string, name: string) => firstValueFrom(this.post<string[]>('records/returning', { path, name }));
  /** How many people would get this notification. */
  notificationReach = (notification: NotificationRecord) =>
    firstValueFrom(this.post<Reach>('notifications/reach', { notification: encode(notification) }));
  /** Sends what is left of a notification that is late, or deletes it. */
  decideOnLate = (id: string, send: boolean) => firstValueFrom(this.post('notifications/late', { id, send }));
  /** What staff say about something on their dashboard. */
  answerMatter = (id: string, answer: string) => firstValueFrom(this.cloud.post('matters/answer', { id, answer }));
  /** Has the backend call it, as it does later. Says what came of it. */
  testWebhook = (url: string, payload: Data) => firstValueFrom(this.post<{ answer: string }>('test/webhook', { url, payload }));
  testNotification = (type: 'email' | 'text', templateId: string | null) => this.post('test/notifications', { type, templateId });
}
