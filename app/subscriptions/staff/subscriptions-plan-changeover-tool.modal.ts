/*
 * Lets staff pick a plan to move people from and another to move them to, then changes the
 * subscriptions one by one through the subscribables service. Each column of the template works on
 * its own signal, and the start button appears once both ends are chosen. The subscriptions come
 * in from whoever opens the modal, and the counts, the progress and the work itself are all drawn
 * from that list. The modal closes after the run, whether or not everybody could be moved.
 */
import { Component, type WritableSignal, computed, inject, input, signal } from '@angular/core';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonList } from '@ionic/angular/ion-list';
import { IonProgressBar } from '@ionic/angular/ion-progress-bar';
import { IonRadio } from '@ionic/angular/ion-radio';
import { IonRadioGroup } from '@ionic/angular/ion-radio-group';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import type { SubscribableRecord, SubscriptionRecord } from '#domain/subscriptions';
import { forEverybody } from '../../core/for-everybody';
import { ModalHeaderComponent } from '../../kit/modal-header.component';
import { Overlays } from '../../platform/overlays/overlays.service';
import { SubscribablesService } from '../subscribables.service';

/** Moves everybody who is on one plan to another plan of the same subscribable. */
@Component({
  selector: 'subscriptions-plan-changeover-tool',
  imports: [
    IonBadge,
    IonButton,
    IonContent,
    IonFooter,
    IonIcon,
    IonItem,
    IonList,
    IonProgressBar,
    IonRadio,
    IonRadioGroup,
    IonToolbar,
    ModalHeaderComponent,
  ],
  template: `
    <app-modal-header heading="Plan changeover">
      @if (changeoverIndex() && fromPlan() && toPlan()) {
        <ion-progress-bar aria-label="Changed" [value]="changeoverIndex() / returnSubscriptionsByPlan(fromPlan()!).length" />
      }
    </app-modal-header>
    <ion-content>
      <div class="page columns">
        @for (column of columns; track column.heading) {
          <section>
            <header>
              <h2 class="section">{{ column.heading }}</h2>
              @if (column.plan()) {
                <ion-button fill="clear" [attr.aria-label]="'Clear ' + column.heading" (click)="column.plan.set(null)">
                  <ion-icon slot="icon-only" name="close" aria-hidden="true" />
                </ion-button>
              }
            </header>
            <ion-list>
              <ion-radio-group [attr.aria-label]="column.heading" [value]="column.plan()" (ionChange)="choose(column, $event.detail.value)">
                @for (plan of plans(); track $index) {
                  <ion-item>
                    <ion-badge slot="start" color="light">{{ returnSubscriptionsByPlan(plan.stripePlanId!).length }}</ion-badge>
                    <ion-radio [value]="plan.stripePlanId" [disabled]="column.disabled(plan.stripePlanId!)">{{ plan.name }}</ion-radio>
                  </ion-item>
                }
              </ion-radio-group>
            </ion-list>
          </section>
        }
      </div>
    </ion-content>
    @if (fromPlan() && target(); as target) {
      <ion-footer>
        <ion-toolbar>
          <div class="foot">
            <p class="muted">Proration behaviour: {{ target.prorationBehaviour || 'create_prorations' }}</p>
            <ion-button expand="block" (click)="changeover()">
              <ion-icon slot="start" name="swap-horizontal" aria-hidden="true" />
              Start changeover
            </ion-button>
          </div>
        </ion-toolbar>
      </ion-footer>
    }
  `,
  styles: `
    .columns {
      display: grid;
      grid-template-columns: repeat(auto-fit, minmax(240px, 1fr));
      gap: var(--space-12);
    }
    header {
      display: flex;
      align-items: center;
      justify-content: space-between;
      min-height: 56px;
    }
    h2 {
      margin: 0;
    }
    ion-badge {
      margin-inline-end: var(--space-12);
    }
    ion-radio::part(label) {
      white-space: normal;
    }
    p {
      margin: 0;
    }
  `,
})
export class SubscriptionsPlanChangeoverToolModal {
  private readonly overlays = inject(Overlays);
  private readonly service = inject(SubscribablesService);
  private readonly forEverybody = forEverybody();

  readonly subscribable = input.required<SubscribableRecord>();
  /**
   * Taken as given, with no filter on status here, so the caller decides who can be moved.
   */
  readonly subscriptions = input.required<readonly SubscriptionRecord[]>();

  /**
   * A subscribable without plans gives two empty columns.
   */
  protected readonly plans = computed(() => this.subscribable().plans ?? []);
  /** By their ids at the card provider. */
  protected readonly fromPlan = signal<string | null>(null);
  protected readonly toPlan = signal<string | null>(null);
  /**
   * Counts attempts that have ended, not successes. The template divides it by the number of
   * people on the old plan: 2 of 8 fills a quarter of the bar.
   */
  protected readonly changeoverIndex = signal(0);
  /**
   * Undefined while nothing is chosen, which keeps the footer with the start button away.
   */
  protected readonly target = computed(() => this.plans().find(({ stripePlanId }) => stripePlanId === this.toPlan()));
  /**
   * Holds the signals themselves and not their values, so the template and choose can write to the
   * right one. It has to stand below fromPlan and toPlan, since fields are set up in order.
   * returnSubscriptionsByPlan may come later, as it is called when the template asks and not here.
   * A plan nobody is on can't be chosen to move from, and the other column stays closed until
   * there is such a plan.
   */
  protected readonly columns = [
    { heading: 'From plan', plan: this.fromPlan, disabled: (id: string) => !this.returnSubscriptionsByPlan(id).length },
    { heading: 'To plan', plan: this.toPlan, disabled: (id: string) => !this.fromPlan() || id === this.fromPlan() },
  ];

  /**
   * Matches the record's planId with a plan's stripePlanId. For planIds A, A and B, asking for A
   * gives two records.
   */
  protected returnSubscriptionsByPlan = (id: string) => this.subscriptions().filter(({ planId }) => planId === id);

  /**
   * Gets the whole column and takes out its signal, so one method serves both columns.
   */
  protected choose({ plan }: { plan: WritableSignal<string | null> }, id: string | null) {
    plan.set(id);
    // Comparing the signals tells which column was used. Having chosen A to B, picking B to move
    // from would mean B to B, so the second choice is cleared. The disabled radios prevent the
    // same clash from the other side.
    if (plan === this.fromPlan && id === this.toPlan()) this.toPlan.set(null);
  }

  /**
   * Runs from the footer's button, which shows once both plans are chosen; the assertions rest on
   * that.
   */
  protected async changeover() {
    // Read once, so everybody in the run gets the same plan.
    const to = this.target()!;
    // Passes no cost seen beforehand, unlike a change that has been confirmed with its price.
    // Finally moves the bar on for a failure too and still lets the error through, so forEverybody
    // can count that person among those left.
    const left = await this.forEverybody(this.returnSubscriptionsByPlan(this.fromPlan()!), 'Not changed', (subscription) =>
      this.service.editPlan(subscription, to).finally(() => this.changeoverIndex.update((index) => index + 1)),
    );
    // Completion is told if nobody is left.
    if (!left.length) {
      await this.overlays.ask({
        header: 'Complete',
        message: 'Changeover between specified subscription plans complete.',
        buttons: ['OK'],
      });
    }
    // Waits for the message above to be answered, so the modal doesn't close beneath it.
    await this.overlays.closeModal();
  }
}
