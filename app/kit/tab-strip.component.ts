/*
 * Draws a row of tabs that scrolls sideways and keeps the chosen one in a two-way binding. A press
 * on a segment sets the model, and a value set by the parent moves the segment in turn. What a tab
 * contains is up to the parent, which shows it by the same value.
 */
import { Component, input, model } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonSegment } from '@ionic/angular/ion-segment';
import { IonSegmentButton } from '@ionic/angular/ion-segment-button';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { ProblemMarkComponent } from './problem-mark.component';

export interface Tab {
  /**
   * Identifies the tab in the segment and in the loop, so no two tabs may share it.
   */
  value: string;
  label: string;
  icon?: string;
  /** Something on it keeps the record from being stored. */
  incomplete?: boolean;
}

/** The tabs of an editor, in the header of its page or modal. */
@Component({
  selector: 'app-tab-strip',
  imports: [IonIcon, IonLabel, IonSegment, IonSegmentButton, IonToolbar, ProblemMarkComponent],
  template: `
    <ion-toolbar>
      <ion-segment scrollable [value]="tab()" (ionChange)="tab.set($any($event.detail.value))">
        @for (choice of tabs(); track choice.value) {
          <ion-segment-button layout="icon-start" [value]="choice.value">
            @if (choice.icon) {
              <ion-icon [name]="choice.icon" aria-hidden="true" />
            }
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
    ion-icon {
      font-size: var(--text-16);
    }
    app-problem-mark {
      display: inline-block;
      font-size: 14px;
      vertical-align: -2px;
    }
  `,
})
export class TabStripComponent {
  readonly tabs = input.required<readonly Tab[]>();
  /**
   * Undefined until the parent or a press sets it, and no tab is chosen by then.
   */
  readonly tab = model<string>();
}
