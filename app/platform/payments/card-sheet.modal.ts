/*
 * Shows the payment or card form inside an ion-modal and carries one request through it. After the
 * first render the card fields are mounted in their container, and their reports feed the error
 * line and the button. Sending checks the entry, asks whether a charge is allowed, then confirms.
 * Success, cancelling and thrown failures leave through the modal's dismissal, whose role and data
 * tell the opener how it ended, while a returned error stays on the sheet.
 */
import {
  Component,
  DestroyRef,
  ElementRef,
  ViewEncapsulation,
  afterNextRender,
  computed,
  inject,
  input,
  signal,
  viewChild,
} from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { fromCents, moneyText } from '#domain/money';
import { Payments } from './payments';
import type { CardAnswer, CardElement, MayCharge, SheetKind, SheetRequest } from './payments';

/** Pays or saves one card in a browser. It stays open when a card is refused, so that another can be tried. */
@Component({
  selector: 'app-card-sheet',
  imports: [IonButton, IonButtons, IonHeader, IonIcon, IonSpinner, IonTitle, IonToolbar],
  encapsulation: ViewEncapsulation.None,
  styleUrl: './card-sheet.modal.css',
  template: `
    <form novalidate (submit)="$event.preventDefault(); send()">
      <!-- takes the Enter key, also for an entry that still has to be marked as incomplete -->
      <button type="submit" hidden></button>
      <ion-header>
        <ion-toolbar>
          <ion-buttons slot="start">
            <ion-button aria-label="Close" [disabled]="sending()" (click)="close('cancelled')">
              <ion-icon slot="icon-only" name="close" aria-hidden="true" />
            </ion-button>
          </ion-buttons>
          <ion-title>{{ title() }}</ion-title>
        </ion-toolbar>
      </ion-header>
      <div class="card-sheet-body">
        <p class="muted">{{ request().merchantName }}</p>
        @if (!element()) {
          <ion-spinner aria-label="Loading" />
        }
        <div #fields></div>
      </div>
      <footer>
        <p role="alert">{{ error() }}</p>
        <ion-button expand="block" [disabled]="!complete() || sending()" (click)="send()">
          @if (sending()) {
            <ion-spinner aria-label="One moment" />
          } @else {
            {{ kind() === 'payment' ? title() : 'Save card' }}
          }
        </ion-button>
      </footer>
    </form>
  `,
})
export class CardSheetModal {
  readonly kind = input.required<SheetKind>();
  readonly request = input.required<SheetRequest>();
  readonly publishableKey = input.required<string>();
  readonly mayCharge = input<MayCharge>();

  private readonly payments = inject(Payments);
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly fields = viewChild.required<ElementRef<HTMLElement>>('fields');

  protected readonly element = signal<CardElement | null>(null);
  protected readonly complete = signal(false);
  protected readonly sending = signal(false);
  protected readonly error = signal<string | null>(null);

  protected readonly title = computed(() => {
    if (this.kind() === 'setup') return 'Add a card';
    const total = this.element()?.total;
    if (!total) return 'Pay';
    return `Pay ${moneyText(fromCents(total.amount), total.currency, this.request().currencies)}`;
  });

  constructor() {
    const leaving = inject(DestroyRef);
    // Before the fields are mounted the signal holds null and nothing is removed here; the check
    // after mounting covers that case.
    leaving.onDestroy(() => this.element()?.remove());
    afterNextRender(async () => {
      try {
        const element = await this.payments.mountCardElement(this.fields().nativeElement, {
          publishableKey: this.publishableKey(),
          payment: this.kind() === 'payment' ? this.request() : undefined,
          // A report replaces the message, so an edit that comes with a null error also clears the
          // last refusal.
          change: ({ error, complete }) => {
            this.error.set(error);
            this.complete.set(complete);
          },
        });
        // Mounting may end after the sheet is gone. The destroy callback found no element then, so
        // it is removed here.
        if (leaving.destroyed) element.remove();
        else this.element.set(element);
      } catch (failure) {
        await this.close('failed', failure);
      }
    });
  }

  protected async send() {
    const element = this.element();
    // Enter gets here even while the button is disabled, so a second send is stopped. An
    // incomplete entry goes on to submit, which marks it.
    if (!element || this.sending()) return;
    this.error.set(null);
    this.hold(true);
    try {
      const charge = () => element.confirm(this.request().clientSecret);
      let error: CardAnswer['error'];
      // Once error is set, ??= skips the later steps: a refused entry asks no permission, and a
      // refused permission charges nothing. Without a mayCharge that step yields no error.
      for (const step of [() => element.submit(), this.mayCharge(), charge]) error ??= (await step?.())?.error;
      // Released before closing, since the modal refuses to be dismissed while canDismiss is
      // false.
      this.hold(false);
      if (error) this.error.set(error.message ?? null);
      else await this.close('completed');
    } catch (failure) {
      this.hold(false);
      await this.close('failed', failure);
    }
  }

  /** The sheet can't be closed while a payment is running. */
  private hold(sending: boolean) {
    // The signal disables the buttons, while canDismiss also stops the modal's other ways out,
    // such as its backdrop.
    this.sending.set(sending);
    this.sheet().canDismiss = !sending;
  }

  /** Through the sheet itself, which opens first: a failure may be that quick. */
  protected close(role: 'completed' | 'cancelled' | 'failed', data?: unknown) {
    return this.sheet().dismiss(data, role);
  }

  /**
   * Looked up at each call, because the host may not stand in the modal yet when the class is
   * built.
   */
  private readonly sheet = () => this.host.closest('ion-modal')!;
}
