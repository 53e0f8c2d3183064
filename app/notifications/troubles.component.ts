/*
 * Shows the troubles it is given as rows that lead to their routes, and renders nothing when there
 * are none.
 */
import { Component, inject, input } from '@angular/core';
import { Router } from '@angular/router';
import { IonList } from '@ionic/angular/ion-list';
import { ListRowComponent } from '../kit/list-row.component';
import type { Trouble } from './troubles';

/** Why messages don't leave, a line each that leads to where it can be mended. */
@Component({
  selector: 'app-troubles',
  imports: [IonList, ListRowComponent],
  template: `
    @if (of().length) {
      <ion-list aria-label="What keeps messages from leaving">
        @for (trouble of of(); track trouble.route + trouble.heading) {
          <app-list-row
            opens
            icon="alert-circle"
            [heading]="trouble.heading"
            [line]="trouble.line"
            (press)="router.navigateByUrl(trouble.route)"
          />
        }
      </ion-list>
    }
  `,
})
export class TroublesComponent {
  protected readonly router = inject(Router);
  /**
   * Rows are tracked by route and heading together, so that pair has to differ between entries. A
   * new `line` alone updates the row in place.
   */
  readonly of = input.required<readonly Trouble[]>();
}
