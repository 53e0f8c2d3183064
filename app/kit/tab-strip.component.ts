import { Component, input, model } from '@angular/core';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonSegment } from '@ionic/angular/ion-segment';
import { IonSegmentButton } from '@ionic/angular/ion-segment-button';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { ProblemMarkComponent } from './problem-mark.component';

export interface Tab {
  value: string;
  label: string;
  /** Something on it keeps the record from being stored. */
  incomplete?: boolean;
}

/** The tabs of an editor, in the header of its page or modal. */
@Component({
  selector: 'app-tab-strip',
  imports: [IonLabel, IonSegment, IonSegmentButton, IonToolbar, ProblemMarkComponent],
  template: `
    <ion-toolbar>
      <ion-segment scrollable [value]="tab()" (ionChange)="tab.set($any($event.detail.value))">
        @for (choice of tabs(); track choice.value) {
          <ion-segment-button [value]="choice.value">
            <ion-label>
              {{ choice.label }}
              <app-problem-mark [problem]="choice.incomplete ? 'incomplete' : null" />
            </ion-label>
          </ion-segment-button>
        }
      </ion-segment>
    </ion-toolbar>
  `,
  styles: `
    app-problem-mark {
      display: inline-block;
      font-size: 14px;
      vertical-align: -2px;
    }
  `,
})
export class TabStripComponent {
  readonly tabs = input.required<readonly Tab[]>();
  readonly tab = model<string>();
}
