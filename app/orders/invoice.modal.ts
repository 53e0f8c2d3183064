/*
 * Turns an order, a booking or one payment of a subscription into an invoice to read. An order or
 * a booking carries enough in its own record, so its invoice is computed at once. A subscription
 * first needs the card provider's invoice: an effect asks for it by the charge's id, `ask` puts
 * the answer into `paid`, and until then `invoice` is null and the template shows its loading
 * state. The location is derived from the same records and in turn gives the time zone, the taxes
 * and part of the seller's line. The checkout settings add the terms, the bank details and the
 * business names.
 */
import { Component, computed, effect, inject, input, signal, untracked } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { firstValueFrom } from 'rxjs';
import type { BookingRecord } from '#domain/bookings';
import { type CheckoutSettings, checkoutSettingsPath, needsAccount } from '#domain/checkout';
import { countryCode } from '#domain/country-prices';
import { dateText, withYear } from '#domain/dates';
import { type Customer, type Invoice, bookingInvoice, orderInvoice, subscriptionInvoice } from '#domain/invoice';
import { type LocationRecord, addressText } from '#domain/locations';
import type { OrderRecord } from '#domain/orders';
import type { StripeCharge, StripeInvoice } from '#domain/payments';
import type { Taxes } from '#domain/tax';
import { nameOf } from '#domain/user-records';
import { asTitle } from '#domain/users';
import { AuthService } from '../core/auth.service';
import { deviceTime, unbroken } from '../core/dates';
import { live } from '../core/live';
import { LocationService } from '../core/location.service';
import { moneyWriter } from '../core/money';
import { PaymentService } from '../core/payment.service';
import { EmptyComponent } from '../kit/empty.component';
import { ModalHeaderComponent } from '../kit/modal-header.component';
import { DATABASE } from '../platform/hosts';

/**
 * The invoice of an order, a booking or one payment of a subscription:
 *
 *     this.overlays.openNamed('invoice', { type: 'booking', booking });
 *     this.overlays.openNamed('invoice', { type: 'subscription', subscriptionCharge: charge });
 */
@Component({
  selector: 'app-invoice',
  imports: [EmptyComponent, IonContent, ModalHeaderComponent],
  template: `
    <app-modal-header heading="Invoice" />
    <ion-content>
      @if (invoice(); as its) {
        <div class="page">
          <div class="heads">
            <div class="card">
              <p>Name: {{ nameOf(its.customer) }}</p>
              @if (its.customer.phone) {
                <p>Phone: {{ its.customer.phone }}</p>
              }
              <p>Email: {{ its.customer.email }}</p>
            </div>
            <div class="card">
              <h2>{{ type() === 'booking' ? 'Booking time' : 'Invoice time' }}</h2>
              <p>{{ time() }}</p>
              @if (bookedOn(); as day) {
                <p>Booked on: {{ day }}</p>
              }
              @if (its.status) {
                <p class="capitalize">Status: {{ its.status }}</p>
              }
            </div>
          </div>

          @if (its.rows.length) {
            <dl class="card">
              @for (row of its.rows; track $index) {
                <div>
                  <dt>{{ asTitle(row.label) }}</dt>
                  <dd>{{ amount(row.amount) }}</dd>
                </div>
              }
              @if (its.tax > 0) {
                <div class="muted">
                  <dt>{{ taxes().taxName }} {{ its.taxRate ? its.taxRate + '% inc.' : 'inc.' }}</dt>
                  <dd>{{ amount(its.tax) }}</dd>
                </div>
              }
              <div class="total">
                <dt>
                  Total
                  @if (its.paid) {
                    <span>(Paid: {{ its.paymentMethod }})</span>
                  }
                  @if (its.refunded) {
                    <span>(Refunded: {{ amount(its.refunded) }})</span>
                  }
                </dt>
                <dd>{{ amount(its.total) }}</dd>
              </div>
            </dl>
          }

          @if (settings()?.invoiceTerms || its.note) {
            <div class="card terms">
              {{ settings()?.invoiceTerms }}
              @if (its.note) {
                {{ its.note }}.
              }
            </div>
          }

          <footer class="muted">
            @if (its.number) {
              <p>Invoice ID: {{ its.number }}</p>
            }
            @if (settings(); as business) {
              @if (!its.paid && its.total && needsAccount(business)) {
                <p>BSB: {{ business.bsb }}. Account number: {{ business.accountNumber }}.</p>
              }
              <p class="capitalize">{{ seller() }}</p>
            }
          </footer>
        </div>
      } @else {
        <app-empty [loading]="!failure()" [failure]="failure()" />
      }
    </ion-content>
  `,
  styles: `
    .heads {
      display: grid;
      grid-template-columns: repeat(auto-fit, minmax(min(100%, 15rem), 1fr));
      gap: var(--space-12);
    }
    .heads .card {
      margin: 0;
      overflow-wrap: anywhere;
    }
    p,
    h2,
    dd {
      margin: 0;
    }
    h2 {
      font-size: var(--text-16);
    }
    p + p,
    h2 + p {
      margin-top: var(--space-4);
    }
    dl {
      padding-block: var(--space-4);
    }
    dl div {
      display: flex;
      justify-content: space-between;
      gap: var(--space-16);
      padding: var(--space-12) 0;
    }
    dl div + div {
      border-top: 1px solid var(--ion-border-color);
    }
    dt {
      min-width: 0;
      overflow-wrap: anywhere;
    }
    dd {
      font-variant-numeric: lining-nums tabular-nums;
    }
    .total {
      font-weight: 700;
    }
    .total span {
      font-weight: 400;
    }
    .terms {
      white-space: pre-line;
    }
    footer {
      font-size: var(--text-14);
    }
  `,
})
export class InvoicePage {
  /**
   * Imported functions have to be members, since a template reaches only what its class has.
   */
  protected readonly asTitle = asTitle;
  private readonly money = moneyWriter();
  protected readonly nameOf = nameOf;
  private readonly auth = inject(AuthService);
  private readonly cloud = inject(PaymentService);
  private readonly database = inject(DATABASE);
  private readonly locations = inject(LocationService);

  /**
   * Decides only the heading over the time. What is invoiced follows from which of the three
   * records below is set, so callers have to keep both in step.
   */
  readonly type = input.required<'booking' | 'order' | 'subscription'>();
  readonly booking = input<BookingRecord>();
  readonly order = input<OrderRecord>();
  /**
   * Only the two picked fields have to be there; the rest of the charge may be missing.
   */
  readonly subscriptionCharge = input<Pick<StripeCharge, 'id' | 'invoice'> & Partial<StripeCharge>>();

  /**
   * Empty until the document has arrived, which is why its readers use `?.` or `?? {}`.
   */
  protected readonly settings = live(() => this.database.doc<CheckoutSettings>(checkoutSettingsPath));
  protected readonly needsAccount = needsAccount;
  /**
   * The record's own location comes first. A subscription starts with the viewer's current
   * location and moves to `soldAt` once `paid` is there, and the zone and the taxes move with it.
   */
  protected readonly location = computed<LocationRecord | undefined>(() => {
    // of a subscription, the one that has sold it, wherever the member is by now
    const id = (this.booking() ?? this.order())?.location ?? this.paid()?.soldAt ?? this.auth.getCurrentActiveLocationLid();
    return this.locations.returnLocationObjectFromId(this.locations.standing(id));
  });
  /**
   * The zone saved with a booking wins over that of its location, so a later change to the
   * location doesn't shift the times of old bookings that have one.
   */
  protected readonly zone = computed(() => this.booking()?.locationTimezone ?? this.location()?.openingHoursTz);
  /**
   * Without a location there is still a valid value: the name "Tax" at a rate of 0.
   */
  protected readonly taxes = computed<Taxes>(() => this.location() ?? { taxName: 'Tax', taxRate: 0 });
  /** Who it comes from, as far as staff have said. */
  protected readonly seller = computed(() => {
    const { abn: number, tradingName, businessName } = this.settings() ?? {};
    const { address: its, currency } = this.location() ?? {};
    // The address text is tested by itself first. Otherwise a location that has only a country
    // would be printed as if that were its address.
    const address = its && addressText(its) && [addressText(its), its.country].filter(Boolean).join(' ');
    // The currency counts only where no country is given: a location with another country stays
    // non-Australian even if it charges in "aud".
    const isAustralian = its?.country ? countryCode(its.country) === 'AU' : currency === 'aud';
    // Entries keep the order in which they are written here, and empty ones are dropped. An
    // Australian location with the number 123, no trading name, the business name "Corner Shop"
    // and no address gives "abn: 123. Business name: Corner Shop."
    return Object.entries({
      [isAustralian ? 'abn' : 'Business number']: number,
      'Trading name': tradingName,
      'Business name': businessName,
      Address: address,
    })
      .filter(([, text]) => text)
      .map(([label, text]) => `${label}: ${text}.`)
      .join(' ');
  });

  /** What the card provider knows of the payment. */
  private readonly paid = signal<StripeInvoice | null>(null);
  /**
   * Set only when the request for a subscription's invoice fails. The template takes its absence
   * as "still loading".
   */
  protected readonly failure = signal<{ message: string } | null>(null);

  /**
   * An order goes before a booking, and a booking before a charge, should more than one be set.
   */
  protected readonly invoice = computed<Invoice | null>(() => {
    const [order, booking, charge, paid] = [this.order(), this.booking(), this.subscriptionCharge(), this.paid()];
    if (order) return orderInvoice(order, this.taxes());
    if (booking) return bookingInvoice(booking, this.taxes());
    // The customer of a subscription is whoever is signed in. The empty object stands in while no
    // user is known, so the fields may be missing despite the cast.
    const customer = (this.auth.userObject() ?? {}) as Customer;
    return charge && paid ? subscriptionInvoice(charge, paid, customer, this.zone()) : null;
  });

  /**
   * Follows the invoice, so it is worked out again when a subscription's payment arrives. Bookings
   * are written by `deviceTime`, the others by `dateText`.
   */
  protected readonly time = computed(() => {
    const time = this.invoice()?.time;
    return this.booking() ? deviceTime(time, this.zone(), withYear) : unbroken(dateText(time, this.zone(), undefined, withYear));
  });

  protected readonly bookedOn = computed(() => dateText(this.booking()?.sentAt, this.zone(), 'day', withYear));

  /**
   * Reads the currency and the location at each call, so the amounts in the template follow when
   * either changes.
   */
  protected readonly amount = (amount: number) => this.money(amount, { currency: this.invoice()?.currency, location: this.location()?.id });

  constructor() {
    // Inputs aren't set yet while the constructor runs, so the charge is read in an effect, which
    // also asks again when another invoice id comes in.
    effect(() => {
      const id = this.subscriptionCharge()?.invoice;
      // Signals that are read while the request is being started must not become dependencies of
      // this effect, or their changes would send it again. The promise can be left alone, as `ask`
      // catches its own errors.
      if (id) untracked(() => void this.ask(id));
    });
  }

  private async ask(id: string): Promise<void> {
    try {
      // Takes the first answer and unsubscribes. A stream that ends without one rejects, and so
      // ends up in `failure` as well.
      this.paid.set(await firstValueFrom(this.cloud.getInvoice(id)));
    } catch (error) {
      this.failure.set(error as Error);
    }
  }
}
