import { Injectable, computed, inject, signal } from '@angular/core';
import { firstValueFrom } from 'rxjs';
import { isTestKey } from '#domain/test-cards';
import type { Data } from '#domain/documents';
import type { IntentCreateResponse, OpenPayment, StripeCustomer, UnusedPayment } from '#domain/payments';
import { environment } from '../environment';
import { LocationService } from './location.service';
import { DATABASE } from '../platform/hosts';
import { cardImagePath } from '../platform/payments/card-image';
import { type MayCharge, Payments, type SheetOutcome, type SheetRequest } from '../platform/payments/payments';
import { CloudApi } from './cloud-api';
import type { ApiError } from './cloud-call';
import { CloudOperations, type PaidAtTill } from './cloud-operations';
import { isOffline } from './is-offline';
import { type PaidBefore, paidBefore } from './unused-payment';
import { Overlays } from '../platform/overlays/overlays.service';

interface PaymentSheetResult {
  status: 'completed' | 'cancelled';
  /** Of a completed payment; it is kept with what was paid for. */
  paymentIntentId?: string;
}

/** How long the backend is asked whether a card has paid, in milliseconds. */
const longestDoubt = 30_000;

const nobodyKnows =
  'Nobody knows yet whether your card has been charged. If it has, the money goes back to it within the hour. Please check your connection, and look at your bank before you pay again.';

/** A payment of which nobody can say whether it was made. */
class UnknownPayment extends Error {
  readonly isOpen = true;
}

/** Why something can't be sold. */
class SaleRefused extends Error {}

/** For so long nobody asks again whether something can be sold, in milliseconds. Who types a card for longer may have lost it to others. */
const fresh = 60_000;

/** Card payments, and the client of nearly every cloud function. */
@Injectable({ providedIn: 'root' })
export class PaymentService extends CloudOperations {
  protected readonly cloud = inject(CloudApi);
  private readonly locations = inject(LocationService);
  private readonly overlays = inject(Overlays);
  private readonly payments = inject(Payments);

  readonly api = `${environment.functionsURL}/stripeExpressApp`;
  readonly apiv2 = `${environment.functionsURL}/stripe`;
  readonly appName = environment.appName;

  /** The provider's publishable key. If staff remove it, it is used until the app restarts. */
  readonly publishableKey = signal<string | null>(null);
  /** Switches every card feature on. */
  readonly stripeKeyAvailable = computed(() => this.publishableKey() !== null);
  /** False until it is known whether there is a key. */
  readonly keyKnown = signal(false);
  /** Whether payments are in test mode, because staff haven't connected an account yet. */
  readonly testMode = computed(() => isTestKey(this.publishableKey()));

  constructor() {
    super();
    const settings = inject(DATABASE).doc<{ publishableKey?: string }>('config/stripe/publishable/publishable');
    settings.follow((stored) => {
      this.keyKnown.set(true);
      const key = stored?.publishableKey?.trim();
      if (!key) return;
      this.publishableKey.set(key);
      this.payments.useKey(key).catch((error: unknown) => console.error(error));
    });
  }

  protected currencyOf = (locationId: string) => this.locations.returnLocationObjectFromId(locationId)?.['currency'] as string | undefined;

  private readonly currencies = () => this.locations.locations().map(({ currency }) => currency);

  /** Takes a payment of this many cents, or without an amount saves a card. Rejects when that fails; cancelled is no failure. */
  async launchStripeIntent(uid: string, amount = 0, location?: string, mayCharge?: MayCharge): Promise<PaymentSheetResult> {
    const intent = await this.overlays.busy(() => this.getIntentForElements(uid, amount, location));
    if (!amount) return { status: await this.payments.presentCardSetup(this.sheetRequest(intent)) };
    const { id } = intent.paymentIntent!;
    const sheet = this.payments.presentPaymentSheet(this.sheetRequest(intent), mayCharge);
    const status = await sheet.catch(() => 'failed' as const);
    // The answer to the card may have been lost, and the sheet closed because it seemed to fail
    const paid = await this.overlays.busy(() => this.hasPaid(id, status === 'completed'));
    if (paid || status === 'completed') return { status: 'completed', paymentIntentId: id };
    if (paid === undefined) throw new UnknownPayment(nobodyKnows);
    return { status: await sheet };
  }

  private sheetRequest({ customerId, ephemeralKey, customerSession, paymentIntent, setupIntent }: IntentCreateResponse): SheetRequest {
    return {
      clientSecret: (paymentIntent ?? setupIntent!).client_secret,
      customerId,
      ephemeralKey: ephemeralKey.secret,
      customerSession: customerSession?.client_secret,
      merchantName: this.appName,
      currencies: this.currencies(),
    };
  }

  /**
   * Subscribes with a saved card of somebody who is there, and gives the subscription's id. Their bank may ask them something first: null
   * when they think better of it. Can be called again with the same `recordId`, without paying twice.
   */
  async subscribeHere(
    uid: string,
    cardId: string,
    planId: string,
    what: { subscribableId: string; recordId: string; anyway?: boolean },
  ): Promise<string | null> {
    const ask = () => this.subscribe(uid, cardId, planId, { ...what, ownerAnswers: true });
    const made = await this.overlays.busy(ask);
    if (!made.openPayment) return made.id;
    const answering = this.payments.payWithSaved(this.sheetRequest(made.openPayment), cardId);
    const outcome = await answering.catch(() => 'failed' as const);
    const isPaid = () => ask().then(({ status }) => status !== 'incomplete');
    // the card service needs a moment to note what was paid
    if (outcome === 'completed' && !(await this.overlays.busy(() => this.eventually(isPaid)))) throw new UnknownPayment(nobodyKnows);
    // and an answer that was lost looks like a refusal
    if (outcome === 'completed' || (await this.overlays.busy(isPaid))) return made.id;
    await answering;
    return null;
  }

  /**
   * Charges a customer's saved card at the till, once, however often that is tried for the same sale. Their bank may ask them something
   * first, which they answer there. Rejects with what the bank says.
   */
  async chargeSaved(uid: string, cents: number, cardId: string, what: PaidAtTill): Promise<{ id: string }> {
    const ask = (more: PaidAtTill) => this.posPaymentConfirmation(uid, cents, cardId, { ...what, ...more });
    const { openPayment, ...payment } = await ask({ ownerAnswers: true });
    if (!openPayment) return payment;
    const refusal = await this.payments.payWithSaved(this.sheetRequest(openPayment), cardId).then(
      () => null,
      (error: unknown) => error,
    );
    // the answer to the bank may have been lost, and the card paid all the same
    return ask({ answered: true }).catch((error: ApiError) => Promise.reject(error.status === 402 && refusal ? refusal : error));
  }

  /** Whether the person has paid what was open. */
  payOpen(subscriptionId: string, payment: OpenPayment): Promise<boolean> {
    return this.paidOpen(subscriptionId, this.payments.presentPaymentSheet(this.sheetRequest(payment)));
  }

  /**
   * Has a saved card pay for a subscription, at once what is open. Its bank may ask something first: false when its owner thinks better of
   * it. Rejects with what a refusal says; the next payments are tried with this card all the same.
   */
  async payFromNowOn(subscriptionId: string, cardId: string): Promise<boolean> {
    const { refusal, openPayment } = await this.overlays.busy(() => this.chooseCard(subscriptionId, cardId));
    if (openPayment) return this.paidOpen(subscriptionId, this.payments.payWithSaved(this.sheetRequest(openPayment), cardId));
    if (refusal) throw new Error(refusal);
    return true;
  }

  private async paidOpen(subscriptionId: string, answer: Promise<SheetOutcome>): Promise<boolean> {
    if ((await answer) !== 'completed') return false;
    // the card service needs a moment to note what was paid
    await this.overlays.busy(() => this.eventually(async () => !(await this.payingCards(subscriptionId)).openPayment));
    return true;
  }

  /**
   * Takes the payment for records that are stored right afterwards. Checks first whether they can be stored, and reserves what they
   * contain. What the person has paid before, and bought nothing with, comes first. Whoever couldn't pay has read why, but for a refusal.
   */
  async payForSale(
    uid: string,
    kind: 'orders' | 'bookings',
    records: readonly Data[],
    cents: number,
  ): Promise<PaymentSheetResult | { status: 'refused'; message: string } | { status: 'failed' }> {
    const location = records[0]?.['location'];
    try {
      return (await this.payWithUnused(cents, location)) ?? (await this.payAnew(uid, kind, records, cents));
    } catch (error) {
      if (error instanceof SaleRefused || error instanceof UnknownPayment) return { status: 'refused', message: error.message };
      console.error(error);
      const message = (error as Partial<ApiError> | undefined)?.message ?? 'Please try again in a moment.';
      await this.overlays.tell({ header: 'Not charged', message });
      return { status: 'failed' };
    }
  }

  private async payAnew(uid: string, kind: 'orders' | 'bookings', records: readonly Data[], cents: number): Promise<PaymentSheetResult> {
    let checkedAt = 0;
    const check = async () => {
      const { message } = await this.checkSale(kind, records, cents);
      if (message) throw new SaleRefused(message);
      checkedAt = Date.now();
    };
    const mayCharge = async () => {
      try {
        if (checkedAt + fresh < Date.now()) await check();
        return {};
      } catch (error) {
        if (isOffline(error)) return { error: error as ApiError };
        throw error;
      }
    };
    await this.overlays.busy(check);
    let isPaid = false;
    try {
      const result = await this.launchStripeIntent(uid, cents, records[0]?.['location'], mayCharge);
      isPaid = result.status === 'completed';
      return result;
    } finally {
      // after a payment the reservation stays until the records are stored
      if (!isPaid) this.leaveSale().catch((error: unknown) => console.error(error));
    }
  }

  private readonly unused = signal<readonly UnusedPayment[]>([]);

  /** Looks for what this person has paid, and bought nothing with, since the app was closed or the line was lost right then. */
  async findUnused(): Promise<void> {
    this.unused.set(await this.unusedPayments());
  }

  paidBefore(cents: number, location: string | null | undefined): PaidBefore | null {
    const currency = (location && this.currencyOf(location)) || 'aud';
    return paidBefore(this.unused(), { cents, currency, taken: this.currencies() });
  }

  /** Null when there is none, or another one is wanted. */
  private async payWithUnused(cents: number, location: string): Promise<PaymentSheetResult | null> {
    await this.overlays.busy(() => this.findUnused());
    const before = this.paidBefore(cents, location);
    if (!before) return null;
    if (!(await this.overlays.confirm('Already paid', before.text, before.id ? 'Use it' : 'Pay again'))) return { status: 'cancelled' };
    // It is on its way into a record. Whoever presses again after a failure has it looked for again
    this.unused.set([]);
    return before.id ? { status: 'completed', paymentIntentId: before.id } : null;
  }

  /**
   * Asks the backend, which notes it, too. Undefined if it can't say: then it finds out by itself, and refunds the payment. Who has paid is
   * asked about until the card service knows of it.
   */
  private async hasPaid(id: string, isExpected: boolean): Promise<boolean | undefined> {
    let paid: boolean | undefined;
    await this.eventually(async () => {
      ({ paid } = await this.paymentMade(id));
      return paid || !isExpected;
    });
    return paid;
  }

  /** Asks until it is so, but not for ever; also after an answer was lost. */
  private async eventually(isSo: () => Promise<boolean>): Promise<boolean> {
    const end = Date.now() + longestDoubt;
    for (const pause of [0, 1000, 3000, 6000]) {
      await new Promise((done) => setTimeout(done, pause));
      const answer = isSo().catch((error: unknown) => void console.error(error));
      const late = new Promise<void>((done) => setTimeout(done, end - Date.now()));
      if (await Promise.race([answer, late])) return true;
      if (Date.now() >= end) break;
    }
    return false;
  }

  /** The signed-in person's customer if it has a card; else rejects with null. */
  async checkPaymentMethod(): Promise<StripeCustomer> {
    const customer = await firstValueFrom(this.getCustomer()).catch((error: unknown) => {
      console.error(error);
      throw error;
    });
    return customer.sources.data.length ? customer : Promise.reject(null);
  }

  /** The same as a yes or no. Without an answer, it is no. */
  readonly hasCard = (): Promise<boolean> =>
    this.checkPaymentMethod().then(
      () => true,
      () => false,
    );

  returnCardImagePath = cardImagePath;
}
