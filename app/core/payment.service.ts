import { Injectable, computed, inject, signal } from '@angular/core';
import { firstValueFrom } from 'rxjs';
import { isTestKey } from '#domain/test-cards';
import type { Data } from '#domain/documents';
import type { StripeCustomer } from '#domain/payments';
import { environment } from '../environment';
import { LocationService } from './location.service';
import { DATABASE } from '../platform/hosts';
import { cardImagePath } from '../platform/payments/card-image';
import { Payments } from '../platform/payments/payments';
import { CloudApi } from './cloud-api';
import { CloudOperations } from './cloud-operations';
import { Overlays } from '../platform/overlays/overlays.service';

interface PaymentSheetResult {
  status: 'completed' | 'cancelled';
  /** Of a completed payment; it is kept with what was paid for. */
  paymentIntentId?: string;
}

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

  /** Takes a payment of this many cents, or without an amount saves a card. Rejects when that fails; cancelled is no failure. */
  async launchStripeIntent(uid: string, amount = 0, location?: string): Promise<PaymentSheetResult> {
    const intent = await this.overlays.busy(() =>
      this.getIntentForElements(uid, amount, location).catch((failure: unknown) => {
        console.error(failure);
        alert(JSON.stringify(failure));
        return Promise.reject();
      }),
    );
    const request = {
      customerId: intent.customerId,
      ephemeralKey: intent.ephemeralKey.secret,
      customerSession: intent.customerSession?.client_secret,
      merchantName: this.appName,
      currencies: this.locations.locations().map(({ currency }) => currency),
    };
    if (!amount) return { status: await this.payments.presentCardSetup({ ...request, clientSecret: intent.setupIntent!.client_secret }) };
    const { id, client_secret } = intent.paymentIntent!;
    const status = await this.payments.presentPaymentSheet({ ...request, clientSecret: client_secret });
    if (status !== 'completed') return { status };
    await this.overlays.busy(() => this.tellPaid(id));
    return { status, paymentIntentId: id };
  }

  /**
   * Takes the payment for records that are stored right afterwards. Checks first whether they can be stored, and reserves what they
   * contain.
   */
  async payForSale(
    uid: string,
    kind: 'orders' | 'bookings',
    records: readonly Data[],
    cents: number,
  ): Promise<PaymentSheetResult | { status: 'refused'; message: string }> {
    const { message } = await this.overlays.busy(() => this.checkSale(kind, records, cents));
    if (message) return { status: 'refused', message };
    let paid = false;
    try {
      const result = await this.launchStripeIntent(uid, cents, records[0]?.['location']);
      paid = result.status === 'completed';
      return result;
    } finally {
      // after a payment the reservation stays until the records are stored
      if (!paid) this.leaveSale().catch((error: unknown) => console.error(error));
    }
  }

  /** If this fails, the backend finds out by itself and refunds the payment. */
  private async tellPaid(id: string) {
    for (const pause of [0, 1000, 3000, 6000]) {
      await new Promise((done) => setTimeout(done, pause));
      const told = await this.paymentMade(id).catch((error: unknown) => console.error(error));
      if (told?.paid) return;
    }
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
