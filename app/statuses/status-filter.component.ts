/*
 * Offers a row of statuses and shares the chosen one with its parent through the two-way `status`.
 * The segment only displays that value, while the clicks on its buttons run `choose`. A change
 * event of the segment would not do, as it stays silent when the selected button is pressed again,
 * and that press has to clear the filter.
 */
import { Component, input, model } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonSegment } from '@ionic/angular/ion-segment';
import { IonSegmentButton } from '@ionic/angular/ion-segment-button';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import type { StatusStep } from '#domain/status-steps';
import { asTitle } from '#domain/users';

/** Narrows a list of records to one status. The same one again, or the cross, shows all of them. */
@Component({
  selector: 'app-status-filter',
  imports: [IonButton, IonButtons, IonIcon, IonLabel, IonSegment, IonSegmentButton, IonToolbar],
  template: `
    <ion-toolbar>
      <ion-segment scrollable [value]="status() ?? ''">
        @for (step of steps(); track $index) {
          <ion-segment-button [value]="step.name ?? ''" (click)="choose(step.name)">
            <ion-label>{{ asTitle(step.name) }}</ion-label>
          </ion-segment-button>
        }
      </ion-segment>
      @if (status() !== null) {
        <ion-buttons slot="end">
          <ion-button aria-label="Show all" (click)="status.set(null)">
            <ion-icon slot="icon-only" name="close" aria-hidden="true" />
          </ion-button>
        </ion-buttons>
      }
    </ion-toolbar>
  `,
})
export class StatusFilterComponent {
  protected readonly asTitle = asTitle;
  readonly steps = input.required<readonly Pick<StatusStep, 'name'>[]>();
  /**
   * Null stands for no filter; the cross appears only while this holds something else.
   */
  readonly status = model<string | null>(null);

  /**
   * With "ready" chosen, pressing "ready" gives null and pressing "paid" gives "paid".
   */
  protected choose(name: string | null) {
    this.status.update((status) => (status === name ? null : name));
  }
}
