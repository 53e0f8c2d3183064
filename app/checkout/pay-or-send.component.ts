import { Component, computed, input, output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { asTitle } from '#domain/users';

/**
 * The foot of a page on which people buy: what it costs, and how they go on. Both buttons are there where people may choose when they pay.
 *
 *     <app-pay-or-send deed="Order" [later]="money(total())" [total]="money(withFees())" [offersPay]="mayPay()" [offersSend]="maySend()"
 *       (pay)="…" (send)="…" />
 */
@Component({
  selector: 'app-pay-or-send',
  imports: [IonButton],
  template: `
    <div class="foot form">
      @if (total() && !offersPay() && !later()) {
        <p class="total">
          <span>Total</span>
          @if (paidBy()) {
            <span class="muted">{{ asTitle(paidBy()) }}</span>
          }
          <strong>{{ total() }}</strong>
        </p>
      }
      <div class="buttons">
        @if (offersSend()) {
          <ion-button [fill]="offersPay() ? 'outline' : 'solid'" [disabled]="disabled()" (click)="send.emit()">{{ unpaid() }}</ion-button>
        }
        @if (offersPay()) {
          <ion-button [disabled]="disabled()" [attr.aria-describedby]="payNote() ? 'pay-note' : null" (click)="pay.emit()">
            {{ waits() && !offersSend() ? deed() + ', pay' : 'Pay' }} {{ total() }}
          </ion-button>
        }
      </div>
      @if (payNote()) {
        <p id="pay-note" class="muted">{{ payNote() }}</p>
      }
    </div>
  `,
  styles: `
    p {
      margin: 0;
    }
    .total {
      display: flex;
      flex-wrap: wrap;
      justify-content: space-between;
      gap: 0 var(--space-16);
      padding-top: var(--space-8);
      font-size: var(--text-20);
    }
    .buttons {
      display: flex;
      flex-wrap: wrap;
      column-gap: var(--space-8);
    }
    ion-button {
      flex: 1 0 auto;
      max-width: 100%;
    }
    .total span + span {
      flex: 1;
      align-self: center;
    }
    .muted {
      font-size: var(--text-14);
      text-align: center;
    }
  `,
})
export class PayOrSendComponent {
  /** What people do without paying at once, as "Order". */
  readonly deed = input.required<string>();
  /** Whoever pays may still not get it. Where there is no other button, this one says so. */
  readonly waits = input(false);
  /** What they owe then, if that belongs on the button. */
  readonly later = input<string | null>();
  /** What it costs now, with what paying by card adds. Null while that isn't known. */
  readonly total = input.required<string | null>();
  /** What people should know before they pay. */
  readonly payNote = input<string | null>();
  /** The membership that pays for all of it. */
  readonly paidBy = input<string | null>();
  readonly offersSend = input(false);
  readonly offersPay = input(false);
  readonly disabled = input(false);
  readonly send = output();
  readonly pay = output();
  protected readonly asTitle = asTitle;
  protected readonly unpaid = computed(() => (this.later() ? `${this.deed()}, pay ${this.later()} later` : this.deed()));
}
