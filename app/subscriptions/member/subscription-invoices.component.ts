/*
 * Fetches the customer's charges from the payment service, keeps those that belong to an invoice,
 * and lists them with date, amount and status. A load runs on construction and again whenever
 * onReturn calls back, and the button repeats a failed one. Three signals steer the template,
 * which asks for loading first, then charges, then failure; with none of them it renders nothing.
 * On the way to the screen times are multiplied by 1000 and amounts divided by 100, so a charge of
 * 1250 is written as 12.5.
 */
import { Component, inject, signal } from '@angular/core';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonList } from '@ionic/angular/ion-list';
import { firstValueFrom } from 'rxjs';
import type { StripeCharge } from '#domain/payments';
import { dateWriter } from '../../core/dates';
import { moneyWriter } from '../../core/money';
import { PaymentService } from '../../core/payment.service';
import { onReturn } from '../../core/visits';
import { EmptyComponent } from '../../kit/empty.component';
import { ListRowComponent } from '../../kit/list-row.component';
import { Overlays } from '../../platform/overlays/overlays.service';

/** What somebody has paid for all their subscriptions: the card provider doesn't say which one a charge was for. */
@Component({
  selector: 'app-subscription-invoices',
  imports: [EmptyComponent, IonBadge, IonList, ListRowComponent],
  template: `
    @if (subscriptionChargesLoading()) {
      <app-empty loading />
    } @else if (allSubscriptionCharges().length) {
      <h2 class="section">Invoices</h2>
      <ion-list>
        @for (charge of allSubscriptionCharges(); track charge.id) {
          <app-list-row opens [heading]="date(charge.created * 1000)" (press)="displayInvoice(charge)">
            @if (charge.status === 'failed') {
              <p class="failed">Failed</p>
            }
            <ng-container slot="end">
              <ion-badge color="light">{{ money(charge.amount / 100, charge) }}</ion-badge>
              @if (charge.status) {
                <span class="dot" role="img" [class]="getStatusClass(charge.status)" [attr.aria-label]="charge.status"></span>
              }
            </ng-container>
          </app-list-row>
        }
      </ion-list>
    } @else if (failure()) {
      <h2 class="section">Invoices</h2>
      <app-empty [failure]="failure()" button="Try again" (press)="loadCharges()" />
    }
  `,
  styles: `
    p.failed {
      color: var(--ion-color-danger);
    }
    .dot {
      width: 10px;
      height: 10px;
      margin-inline-start: var(--space-12);
      border-radius: 50%;
      background: var(--good);
    }
    .dot.failed {
      background: var(--ion-color-danger);
    }
  `,
})
export class SubscriptionInvoicesComponent {
  protected readonly money = moneyWriter();
  protected readonly date = dateWriter();
  private readonly overlays = inject(Overlays);
  private readonly payments = inject(PaymentService);

  protected readonly allSubscriptionCharges = signal<readonly StripeCharge[]>([]);
  /**
   * Starts true and is only ever set to false, so the placeholder belongs to the first load. Later
   * loads leave the present list on screen until new data replaces it.
   */
  protected readonly subscriptionChargesLoading = signal(true);
  /**
   * The template asks for this after the charges, so a failed reload doesn't hide a list that is
   * already there.
   */
  protected readonly failure = signal<Error | null>(null);

  constructor() {
    // Nobody awaits this promise. That is fine because loadCharges catches its own errors and
    // keeps them in the failure signal.
    void this.loadCharges();
    onReturn(() => this.loadCharges());
  }

  async loadCharges(): Promise<void> {
    this.failure.set(null);
    try {
      const { data } = await firstValueFrom(this.payments.listCustomerCharges());
      // A charge that was not billed through an invoice, such as a one-off payment, has null here
      // and is left out.
      this.allSubscriptionCharges.set(data.filter(({ invoice }) => invoice !== null));
    } catch (error) {
      console.error(error);
      this.failure.set(error as Error);
    } finally {
      this.subscriptionChargesLoading.set(false);
    }
  }

  /**
   * Whatever hasn't failed counts as fine, a pending charge too. No style exists for "fine", so
   * the dot keeps its basic colour.
   */
  protected readonly getStatusClass = (status: string) => (status === 'failed' ? 'failed' : 'fine');

  protected async displayInvoice(subscriptionCharge: StripeCharge): Promise<void> {
    // Each row can be pressed, whatever its status, but only a charge that succeeded opens the
    // invoice. For a failed or pending one the press does nothing.
    if (subscriptionCharge.status !== 'succeeded') return;
    await this.overlays.openNamed('invoice', { type: 'subscription', subscriptionCharge });
  }
}
