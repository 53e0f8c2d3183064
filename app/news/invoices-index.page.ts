/*
 * Fetches the charges for this app from the cloud API and lists each with its date, amount, card
 * and outcome. The request runs when the page is made and again whenever the return hook fires.
 * The template asks hasValue() before it reads value(), because reading the value of a failed
 * resource can throw. Loading, failure and an empty result all end in the same empty state.
 */
import { Component, inject } from '@angular/core';
import { rxResource } from '@angular/core/rxjs-interop';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonList } from '@ionic/angular/ion-list';
import { dateText } from '#domain/dates';
import type { PlatformCharge } from '#domain/maker';
import { moneyText } from '#domain/money';
import { CloudApi } from '../core/cloud-api';
import { onReturn } from '../core/visits';
import { environment } from '../environment';
import { EmptyComponent } from '../kit/empty.component';
import { ListRowComponent } from '../kit/list-row.component';
import { StaffPageComponent } from '../kit/staff-page.component';
import { openInBrowser } from '../platform/phone/browser';

/** What the maker has charged for this app. */
@Component({
  selector: 'app-invoices-index',
  imports: [EmptyComponent, IonBadge, IonList, ListRowComponent, StaffPageComponent],
  template: `
    <app-staff-page heading="Invoices" badge="" backTo="/controls/help">
      @if (charges.hasValue() && charges.value().data?.length) {
        <ion-list>
          @for (charge of charges.value().data; track $index) {
            <app-list-row
              class="capitalize"
              [opens]="hasReceipt(charge)"
              [heading]="timeOf(charge)"
              [line]="paidWith(charge)"
              (press)="launchPaymentDetails(charge)"
            >
              <ion-badge slot="end" [color]="charge.paid ? 'success' : 'danger'">{{ charge.paid ? 'Success' : 'Failed' }}</ion-badge>
            </app-list-row>
          }
        </ion-list>
      } @else {
        <app-empty
          icon="wallet-outline"
          heading="No invoices"
          line="What you pay for your app appears here."
          [loading]="charges.isLoading()"
          [failure]="charges.error()"
        />
      }
    </app-staff-page>
  `,
})
export class InvoicesIndexPage {
  private readonly api = inject(CloudApi);
  /**
   * Has no parameters to react to, so after the first load it is reload() that fetches again.
   */
  protected readonly charges = rxResource({
    stream: () => this.api.post<{ data?: PlatformCharge[] }>('app/app/charges', { uid: environment.tuvoId }),
  });

  constructor() {
    onReturn(() => this.charges.reload());
  }

  /**
   * False for a missing, null or empty address and for one without https. It decides both whether
   * a row looks pressable and whether a press does anything.
   */
  protected readonly hasReceipt = ({ receipt_url }: PlatformCharge) => !!receipt_url?.includes('https');
  /**
   * The timestamp is in seconds and Date wants milliseconds: 1700000000 becomes 1700000000000.
   */
  protected readonly timeOf = ({ created }: PlatformCharge) => dateText(new Date(created * 1000));

  protected paidWith({ amount, payment_method_details }: PlatformCharge) {
    const card = payment_method_details?.card;
    // Amounts are in cents, so 1250 is formatted as 12.5 Australian dollars. Card brand and last
    // digits follow, and filter(Boolean) drops those that are missing, so that no stray spaces
    // remain.
    return [moneyText(amount / 100, 'aud'), card?.brand, card?.last4].filter(Boolean).join(' ');
  }

  protected async launchPaymentDetails(charge: PlatformCharge) {
    // Checked again here because the row's press handler is bound for charges without a receipt
    // too. The non-null assertion rests on this check.
    if (this.hasReceipt(charge)) await openInBrowser(charge.receipt_url!);
  }
}
