/*
 * Lists the texts it is given under a heading, and draws nothing at all for an empty list. Every
 * row leads to the page where the location is changed, whichever place it names.
 */
import { Component, inject, input } from '@angular/core';
import { Router } from '@angular/router';
import { IonList } from '@ionic/angular/ion-list';
import { ListRowComponent } from './list-row.component';

/** What `waitingElsewhere` has found, below the list of this location. */
@Component({
  selector: 'app-waiting-elsewhere',
  imports: [IonList, ListRowComponent],
  template: `
    @if (of().length) {
      <h2 class="section">Waiting elsewhere</h2>
      <ion-list>
        @for (place of of(); track place) {
          <app-list-row opens icon="pin" [heading]="place" (press)="router.navigateByUrl('/location/manager')" />
        }
      </ion-list>
    }
  `,
})
export class WaitingElsewhereComponent {
  protected readonly router = inject(Router);
  /**
   * The texts are also the keys of the loop, so each should occur once.
   */
  readonly of = input.required<readonly string[]>();
}
