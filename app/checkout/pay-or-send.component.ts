import { Component, computed, input, output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { asTitle } from '#domain/users';

/**
 * The foot of a page on which people buy: what it costs, and how they go on. Both buttons are there where people may choose when they pay.
 *
 *     <app-pay-or-send deed="order" [total]="money(total())" [offersPay]="mayPay()" [offersSend]="maySend()" (pay)="…" (send)="…" />
 */
@Component({
  selector: 'app-pay-or-send',
  imports: [IonButton, IonIcon],
  template: `
    <div class="foot form">
      @if (total()) {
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
          <ion-button
            [fill]="offersPay() ? 'outline' : 'solid'"
            [disabled]="disabled()"
            [attr.aria-describedby]="isFree() ? null : 'later'"
            (click)="send.emit()"
          >
            <ion-icon slot="start" name="paper-plane" aria-hidden="true" />
            Send
          </ion-button>
        }
        @if (offersPay()) {
          <ion-button [disabled]="disabled()" [attr.aria-describedby]="payNote() ? 'pay-note' : null" (click)="pay.emit()">
            <ion-icon slot="start" name="card" aria-hidden="true" />
            Pay
          </ion-button>
        }
      </div>
      @if (offersSend() && !isFree()) {
        <p id="later" class="muted">{{ meaning() }}</p>
      }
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
      gap: var(--space-8);
    }
    ion-button {
      flex: 1;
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
  /** Null while that isn't known. */
  readonly total = input.required<string | null>();
  /** What "Send" does, as "order". */
  readonly deed = input.required<string>();
  /** What that costs, where paying now costs something more. */
  readonly later = input<string | null>();
  /** What people should know before they pay. */
  readonly payNote = input<string | null>();
  readonly isFree = input(false);
  /** The membership that pays for all of it. */
  readonly paidBy = input<string | null>();
  protected readonly asTitle = asTitle;
  readonly offersSend = input(false);
  readonly offersPay = input(false);
  readonly disabled = input(false);
  protected readonly meaning = computed(() => {
    const text = `${this.deed()} now, pay ${this.later() ?? ''} later.`.replace('  ', ' ');
    return this.offersPay() ? `“Send” means: ${text}` : asTitle(text);
  });
  readonly send = output();
  readonly pay = output();
}
