/*
 * Tells people at which place they can get something that can't be bought here, and tells staff
 * why, with a button to the page where they can change that. The sentence is put together from
 * `how` and `place`, as "You can book this at the desk." Both `place` and `missing` are computed
 * from signals, so the text follows when the location or the keys change.
 */
import { Component, computed, inject, input } from '@angular/core';
import { RouterLink } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { AuthService } from '../core/auth.service';
import { LocationService } from '../core/location.service';
import { PaymentService } from '../core/payment.service';

/** Stands where nothing can be paid or sent. Members read where they get it all the same, and staff what is missing. */
@Component({
  selector: 'app-not-for-sale',
  host: { class: 'card', role: 'status' },
  imports: [IonButton, RouterLink],
  template: `
    <p>{{ how() }} at {{ place() }}.</p>
    @if (auth.entersControls()) {
      <p class="muted">{{ missing().text }}</p>
      <ion-button fill="outline" size="small" [routerLink]="missing().route">{{ missing().button }}</ion-button>
    }
  `,
  styles: `
    :host {
      display: block;
      text-align: center;
      text-wrap: balance;
    }
    p {
      margin: 0;
    }
    p + p {
      margin-top: var(--space-8);
    }
    ion-button {
      margin-top: var(--space-12);
    }
  `,
})
export class NotForSaleComponent {
  protected readonly auth = inject(AuthService);
  private readonly locations = inject(LocationService);
  private readonly payments = inject(PaymentService);

  /** As "You can book this". */
  readonly how = input.required<string>();
  readonly location = input<string | null>();

  /**
   * A location that is null or left out gives way to the person's current one. The name falls back
   * with `||`, so an unknown location and an empty name both read "the desk".
   */
  protected readonly place = computed(() => {
    const id = this.locations.standing(this.location() ?? this.auth.getCurrentActiveLocationLid());
    return this.locations.returnLocationObjectFromId(id)?.name || 'the desk';
  });
  /**
   * Text, button and route stand in one object so that they can't disagree. Without a key for
   * Stripe the settings don't matter yet, so the keys are named first.
   */
  protected readonly missing = computed(() =>
    this.payments.stripeKeyAvailable()
      ? {
          text: 'Staff: the checkout settings let this person neither pay nor send an order in the app.',
          button: 'Checkout settings',
          route: '/checkout/manager',
        }
      : {
          text: 'Staff: nobody can pay for this in the app, as the keys for card payments are missing.',
          button: 'Add the keys',
          route: '/setupStripe',
        },
  );
}
