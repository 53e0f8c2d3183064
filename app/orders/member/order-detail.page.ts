/*
 * Shows one order of the signed-in person, kept up to date while the page is open. The record is
 * found by the user's id and the `id` in the page's address, and the place, the outcome and the
 * note are computed from it. These three take the order for granted, so they may be read only
 * where the template has made sure that it is there. From the footer people get to support, or to
 * the invoice modal with the same record.
 */
import { Component, computed, inject } from '@angular/core';
import { Router } from '@angular/router';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonButton } from '@ionic/angular/ion-button';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { optionsText } from '#domain/cart';
import { type OrderRecord, orderTitle } from '#domain/orders';
import { outcomeOf } from '#domain/refunds';
import { addressLine } from '#domain/shipping';
import { asTitle } from '#domain/users';
import { pageQuery } from '../../core/address';
import { AuthService } from '../../core/auth.service';
import { dateWriter } from '../../core/dates';
import { liveRecord } from '../../core/live-copy';
import { LocationService } from '../../core/location.service';
import { moneyWriter } from '../../core/money';
import { ListRowComponent } from '../../kit/list-row.component';
import { GoneComponent } from '../../kit/page/gone.component';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { NavbarComponent } from '../../kit/page/navbar.component';
import { SummaryComponent } from '../../kit/page/summary.component';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';

/** One of somebody's own orders. */
@Component({
  selector: 'app-order-detail',
  imports: [
    GoneComponent,
    IonBadge,
    IonButton,
    IonFooter,
    IonIcon,
    ListRowComponent,
    MemberPageComponent,
    NavbarComponent,
    SummaryComponent,
  ],
  template: `
    <app-member-page width="form" [named]="{ name: 'Order', icon: 'cube' }">
      <app-navbar defaultBack="purchases" />
      @if (order(); as its) {
        <app-summary
          [badges]="[
            [its.status && asTitle(its.status), 'dark'],
            [its.shipped && 'Shipped', 'success'],
            [outcome() === 'Cancelled' && 'Cancelled', 'medium'],
          ]"
          [heading]="orderTitle(its)"
          [when]="date(its.time)"
          [where]="place()"
          [amount]="its.price ? money(its.price, its) : null"
          [note]="note()"
        >
          @if (its.discountCode && its.discountApplied) {
            <p>Discount: {{ money(its.discountApplied, its) }}</p>
          }
          @if (its.refundedAmount && !outcome()) {
            <p>Refunded: {{ money(its.refundedAmount, its) }}</p>
          }
        </app-summary>
        <h2 class="section">Products</h2>
        <div class="list">
          @for (line of its.cart; track $index) {
            <app-list-row
              class="capitalize"
              [heading]="line.product.title"
              [line]="optionsText(line.product)"
              [image]="line.product.imageUrls?.[0]"
            >
              <ng-container slot="end">
                <ion-badge color="light">{{ line.quantity }}</ion-badge>
                <ion-badge color="light">{{ money(line.price, its) }}</ion-badge>
              </ng-container>
            </app-list-row>
          }
        </div>
        <p class="id muted">ID: {{ its.id }}</p>
      } @else {
        <app-gone [of]="order" icon="cube-outline" from="/purchases" own />
      }
      <ion-footer class="ion-no-border">
        <div class="foot shared">
          <ion-button fill="outline" (click)="support()">
            <ion-icon slot="start" name="chatbubble" aria-hidden="true" />
            Support
          </ion-button>
          <ion-button [disabled]="!order()" (click)="displayInvoice()">
            <ion-icon slot="start" name="list" aria-hidden="true" />
            Invoice
          </ion-button>
        </div>
      </ion-footer>
    </app-member-page>
  `,
  styles: `
    app-summary p {
      margin: 0;
    }
    .id {
      font-size: var(--text-12);
      text-align: center;
      overflow-wrap: anywhere;
    }
    ion-badge + ion-badge {
      margin-inline-start: var(--space-4);
    }
  `,
})
export class OrderDetailPage {
  /**
   * Called with the order as its second argument in the template, so that amounts are written to
   * suit that order.
   */
  protected readonly money = moneyWriter();
  protected readonly date = dateWriter();
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly locations = inject(LocationService);
  private readonly overlays = inject(Overlays);
  private readonly router = inject(Router);

  private readonly query = pageQuery();
  /**
   * Follows both the user and the address, so signing in or another `id` looks up the order anew.
   */
  protected readonly order = liveRecord(() => {
    // Both are read before either is tested. Testing them one by one would leave the second
    // untracked while the first is empty.
    const [uid, id] = [this.auth.uid(), this.query.get('id')];
    // The path starts with the signed-in user's own id, so an `id` from somebody else's order
    // isn't looked up among theirs. Null means that there is nothing to look up yet.
    return uid && id ? this.database.doc<OrderRecord>(`users/${uid}/orders/${id}`) : null;
  });
  /** Where it goes, or where it was ordered. */
  protected readonly place = computed(() => {
    const { shippingMethod, shippingAddress, location } = this.order()!;
    // The address counts only for a method that needs one. An order to be collected shows the name
    // of its location, even if an address was saved with it.
    if (shippingMethod?.requiresAddress && shippingAddress) return addressLine(shippingAddress);
    return this.locations.returnLocationObjectFromId(location)?.name;
  });
  /**
   * Also read only within the template's check for an order, as it relies on the same `!`.
   */
  protected readonly outcome = computed(() => outcomeOf(this.order()!));
  protected readonly note = computed(() => {
    // An outcome replaces the word on payment, since "Paid" would mislead once the money has gone
    // back. "Cancelled" gives null here because the summary already has a badge for it.
    if (this.outcome()) return this.outcome() === 'Refunded' ? 'Refunded' : null;
    // A refund without an outcome still gets here: the order stays "Paid", and the template writes
    // the refunded amount on a line of its own.
    return this.order()!.paid ? 'Paid' : 'To be paid';
  });
  protected readonly asTitle = asTitle;
  protected readonly orderTitle = orderTitle;
  protected readonly optionsText = optionsText;

  protected support() {
    return this.router.navigateByUrl('/support');
  }

  protected displayInvoice() {
    // The `type` sets the heading in the modal, and `order` is what it invoices. The button is
    // disabled until there is an order, so the modal isn't opened without one.
    return this.overlays.openNamed('invoice', { type: 'order', order: this.order() });
  }
}
