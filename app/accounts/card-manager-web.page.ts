/*
 * Lets a member save a new card on one tab and see or remove the saved ones on the other. In the
 * browser an effect mounts a card element into the form and mounts a fresh one after each card
 * that is added; on a phone nothing is mounted, and `save()` hands over to the phone's own sheet.
 * `add()` runs `save()`, then shows the list again. The list has a single loader, `open()`, which
 * the constructor, the "Try again" button, a removal and an added card all go through.
 */
import { Component, ElementRef, effect, inject, input, linkedSignal, signal, viewChild } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonSegment } from '@ionic/angular/ion-segment';
import { IonSegmentButton } from '@ionic/angular/ion-segment-button';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { firstValueFrom } from 'rxjs';
import type { StripePaymentMethod } from '#domain/payments';
import { asTitle } from '#domain/users';
import { AuthService } from '../core/auth.service';
import type { ApiError } from '../core/cloud-api';
import { NewCardService } from '../core/new-card.service';
import { PaymentService } from '../core/payment.service';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { EmptyComponent } from '../kit/empty.component';
import { ModalHeaderComponent } from '../kit/modal-header.component';
import { Overlays } from '../platform/overlays/overlays.service';
import { type CardElement, Payments } from '../platform/payments/payments';
import { isNative } from '../platform/phone/device';

/** The member's saved cards, and a new one beside them. */
@Component({
  selector: 'app-card-manager-web',
  imports: [EmptyComponent, IonButton, IonIcon, IonLabel, IonSegment, IonSegmentButton, IonSpinner, IonToolbar, ModalHeaderComponent],
  template: `
    <app-modal-header heading="Cards">
      <ion-toolbar>
        <ion-segment aria-label="What to do" [value]="cardmanage()" (ionChange)="cardmanage.set($any($event.detail.value))">
          <ion-segment-button value="add" layout="icon-start">
            <ion-icon name="add-circle" aria-hidden="true" /><ion-label>Add</ion-label>
          </ion-segment-button>
          <ion-segment-button value="delete" layout="icon-start">
            <ion-icon name="list" aria-hidden="true" /><ion-label>Manage</ion-label>
          </ion-segment-button>
        </ion-segment>
      </ion-toolbar>
    </app-modal-header>

    <!-- Only hidden, so that a look at the saved cards costs nothing that was typed -->
    <form class="view" novalidate [hidden]="cardmanage() !== 'add'" (submit)="$event.preventDefault(); add()">
      <input type="submit" hidden />
      <div #fields></div>
      <p role="alert">{{ formError() }}</p>
      <ion-button expand="block" [disabled]="(!isPhone && !formComplete()) || adding()" (click)="add()">
        @if (adding()) {
          <ion-spinner aria-label="One moment" />
        } @else {
          <ion-icon slot="start" name="card" aria-hidden="true" />Add
        }
      </ion-button>
    </form>

    @if (cardmanage() === 'delete') {
      <div class="view">
        @if (problem(); as problem) {
          <app-empty [failure]="{ message: problem }" button="Try again" (press)="open()" />
        } @else if (loadinginit()) {
          <app-empty loading />
        } @else {
          @for (method of customerSources(); track method.id) {
            <div class="card">
              <img [src]="payments.returnCardImagePath(method.brand || method.card.brand)" alt="" />
              <div class="name">
                <b>{{ nameOf(method) }}</b>
                <p class="muted">Expiry: {{ method.card.exp_month }}/{{ method.card.exp_year }}</p>
              </div>
              <ion-button fill="clear" color="medium" [attr.aria-label]="'Remove ' + nameOf(method)" (click)="remove(method)">
                <ion-icon slot="icon-only" name="trash" aria-hidden="true" />
              </ion-button>
            </div>
          } @empty {
            <app-empty icon="card-outline" />
          }
        }
      </div>
    }
  `,
  styles: `
    :host {
      display: flex;
      flex-direction: column;
    }
    .view {
      min-height: 240px;
      padding: var(--space-16) var(--space-16) calc(var(--space-16) + var(--ion-safe-area-bottom, 0px));
      overflow-y: auto;
    }
    [role='alert'] {
      min-height: 20px;
      margin: var(--space-8) 0;
      font-size: var(--text-14);
      color: var(--ion-color-danger);
    }
    .card {
      display: flex;
      align-items: center;
      gap: var(--space-16);
    }
    .card img {
      width: 48px;
    }
    .name {
      flex: 1;
    }
    .card p {
      margin: 2px 0 0;
      font-size: var(--text-14);
    }
  `,
})
export class CardManagerWebPage {
  private readonly auth = inject(AuthService);
  private readonly elements = inject(Payments);
  private readonly feedback = inject(UiFeedbackService);
  private readonly newCard = inject(NewCardService);
  private readonly overlays = inject(Overlays);
  protected readonly payments = inject(PaymentService);
  /** There a sheet of the phone takes the card. */
  protected readonly isPhone = isNative();

  /** Opens on the saved cards. */
  readonly manage = input(false);
  /**
   * Follows `manage` until the segment sets it; a later change of the input overrides the member's
   * choice.
   */
  protected readonly cardmanage = linkedSignal<'add' | 'delete'>(() => (this.manage() ? 'delete' : 'add'));
  protected readonly customerSources = signal<StripePaymentMethod[]>([]);
  /**
   * Turns false only after a list has arrived. When the first load fails it stays true, so "Try
   * again" shows the loading state instead of an empty list.
   */
  protected readonly loadinginit = signal(true);
  /** Why there is no list. */
  protected readonly problem = signal<string | null>(null);
  /**
   * Filled by the card element's own change events and by a mount that fails.
   */
  protected readonly formError = signal<string | null>(null);
  protected readonly formComplete = signal(false);
  /** Nothing covers the screen meanwhile: the bank may have a question. */
  protected readonly adding = signal(false);

  private readonly fields = viewChild<ElementRef<HTMLElement>>('fields');
  /**
   * Null as long as no form is ready; `save()` then gives up without asking the backend for
   * anything.
   */
  private readonly element = signal<CardElement | null>(null);
  /** Each card is typed into a form of its own. */
  private readonly added = signal(0);

  constructor() {
    // Runs again when the place, the key or `added` changes. All three are read before the early
    // return, so a run that finds no key yet is repeated once the key arrives.
    effect((onCleanup) => {
      const place = this.fields()?.nativeElement;
      const publishableKey = this.payments.publishableKey();
      // Read only for the dependency: when `add()` counts from 0 to 1, the old form is cleaned up
      // and an empty one is mounted.
      this.added();
      if (!place || !publishableKey || this.isPhone) return;
      // Each run gets a div of its own, so an old form that is still being taken down doesn't
      // share its host with the next one.
      const host = place.appendChild(document.createElement('div'));
      const mounted = this.mount(host, publishableKey);
      // The signal is emptied at once, while the removal waits for the mount to finish, since
      // there is nothing to remove before that. The host goes last, also if the removal fails.
      onCleanup(() => {
        this.element.set(null);
        void mounted.then((element) => element?.remove()).finally(() => host.remove());
      });
    });
    void this.open();
  }

  /**
   * Never rejects on a failed mount: the message goes to `formError` and the result is null, which
   * is why the cleanup can chain on it and uses `element?.`.
   */
  private async mount(host: HTMLElement, publishableKey: string): Promise<CardElement | null> {
    // A new form starts out incomplete, so the button stays disabled until the element reports
    // otherwise.
    this.formComplete.set(false);
    try {
      const element = await this.elements.mountCardElement(host, {
        publishableKey,
        change: ({ error, complete }) => {
          this.formError.set(error);
          this.formComplete.set(complete);
        },
      });
      if (host.isConnected) this.element.set(element);
      return element;
    } catch (error) {
      this.formError.set((error as Error).message);
      return null;
    }
  }

  /**
   * Clears the problem first, because the template shows a problem before anything else. After a
   * failure the previous list is kept in the signal, but the message covers it.
   */
  protected async open(): Promise<void> {
    this.problem.set(null);
    try {
      // Only an explicit null leads to a new customer. If the user record isn't loaded, the
      // comparison sees `undefined` and the step is skipped.
      if (this.auth.userObject()?.stripeCustomerId === null) await firstValueFrom(this.payments.createCustomer());
      this.customerSources.set((await this.payments.getMethods(this.auth.uid()!)).data);
      this.loadinginit.set(false);
    } catch (error) {
      this.problem.set((error as ApiError).message);
    }
  }

  protected readonly nameOf = ({ card }: StripePaymentMethod) => `${asTitle(card.brand)} ${card.last4}`;

  /**
   * A refusal ends here with no reload.
   */
  protected async remove(method: StripePaymentMethod): Promise<void> {
    const name = this.nameOf(method);
    if (!(await this.overlays.confirm(`Remove ${name}?`, 'It is no longer saved then, and nothing is charged to it.', 'Remove'))) return;
    try {
      await this.overlays.busy(() => this.payments.removeCard(method.id));
    } catch (error) {
      await this.feedback.presentAlert('Card not removed', null, (error as ApiError).message);
    }
    // Also runs after a failed removal, so the list shows what the backend holds. `loadinginit` is
    // left alone, and the old rows stay visible during the reload.
    await this.open();
  }

  protected async add(): Promise<void> {
    // The disabled button isn't enough: pressing Enter submits the form and calls this method
    // directly.
    if (this.adding()) return;
    this.adding.set(true);
    try {
      // Nothing is announced here, and the form keeps what was typed. The `finally` block still
      // frees the button.
      if (!(await this.save())) return;
    } catch (error) {
      // Covers a rejection without any value and an error whose message is empty.
      const message = (error as ApiError | Error | undefined)?.message || 'An unknown error occurred. Please try again.';
      return this.feedback.presentAlert('Card not added', null, message);
    } finally {
      this.adding.set(false);
    }
    // Reached only after a card was saved; the count makes the effect replace the used form.
    this.added.update((count) => count + 1);
    await this.showAll();
    await this.newCard.offer();
  }

  /**
   * Unlike a removal, this sets `loadinginit`, so the list from before the new card isn't shown
   * meanwhile.
   */
  private async showAll(): Promise<void> {
    this.cardmanage.set('delete');
    this.loadinginit.set(true);
    await this.open();
  }

  /** False when the member has something to correct, which the element shows, or thinks better of it. */
  private async save(): Promise<boolean> {
    // Any status other than `completed` counts as not saved, and `add()` then stays quiet.
    if (this.isPhone) return (await this.payments.launchStripeIntent(this.auth.uid()!)).status === 'completed';
    const element = this.element();
    // `submit()` comes before the request for an intent, so input that the element rejects costs
    // no call to the backend.
    if (!element || (await element.submit()).error) return false;
    const { setupIntent } = await this.payments.getIntentForElements(this.auth.uid()!, 0);
    const { error } = await element.confirm(setupIntent!.client_secret);
    // Thrown so that `add()` shows it in an alert, whereas an error from `submit()` only gives
    // false.
    if (error) throw error;
    return true;
  }
}
