/*
 * Offers each plan of the opened subscribable as a button with its price and interval. A press
 * hands the subscribable and the plan to the sale, then empties the catalogue's `opened` signal.
 * If there are no plans, the panel is told to offer an add of its own, which passes null as the
 * plan.
 */
import { Component, computed, inject } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import type { SubscribablePlan } from '#domain/subscriptions';
import { moneyWriter } from '../../core/money';
import { PosTransaction } from '../sale';
import { Catalogue } from './catalogue';
import { PanelComponent } from './panel.component';

/** Which of its plans somebody subscribes to. */
@Component({
  selector: 'app-subscribable-panel',
  imports: [IonButton, IonIcon, PanelComponent],
  template: `
    <app-pos-panel [adds]="!plans().length" (add)="add(null)">
      <div class="plans">
        @for (plan of plans(); track $index) {
          <ion-button expand="block" fill="outline" (click)="add(plan)">
            <ion-icon slot="start" name="cart" aria-hidden="true" />{{ plan.name }} ({{ money(plan.price, opened()!) }}/{{ plan.interval }})
          </ion-button>
        }
      </div>
    </app-pos-panel>
  `,
  styles: `
    .plans {
      padding: 0 var(--space-16);
    }
  `,
})
export class SubscribablePanelComponent {
  protected readonly money = moneyWriter();
  private readonly pos = inject(PosTransaction);
  protected readonly opened = inject(Catalogue).subscribables.opened;
  /**
   * Nothing opened and no plans both give an empty list, so the loop has something to run over and
   * `adds` becomes true.
   */
  protected readonly plans = computed(() => this.opened()?.plans ?? []);

  protected add(plan: SubscribablePlan | null) {
    // This has to come before the reset below: once `opened` is null, there is nothing left to put
    // in the cart.
    this.pos.addToSubscribableCart(this.opened()!, plan);
    this.opened.set(null);
  }
}
