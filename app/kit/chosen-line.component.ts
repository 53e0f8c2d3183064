/*
 * Shows a label and the current choice in one row that can be pressed. It keeps no choice of its
 * own: the parent passes in the text and answers the press, so what opens and what changes
 * afterwards is the parent's business.
 */
import { Component, booleanAttribute, input, output } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';

/** A line that says what is chosen, and opens what there is to choose from. */
@Component({
  selector: 'app-chosen-line',
  imports: [IonIcon, IonItem],
  template: `
    <ion-item lines="none" button [detail]="false" [disabled]="disabled()" aria-haspopup="dialog" (click)="press.emit()">
      <div [class.stacked]="stacked()">
        <span>{{ label() }}</span>
        <span [class.muted]="!chosen()">{{ chosen() || placeholder() }}</span>
      </div>
      <ion-icon slot="end" name="chevron-expand" aria-hidden="true" />
    </ion-item>
  `,
  styles: `
    /* What finds no room beside the label stands below it */
    div {
      display: flex;
      flex: 1;
      flex-wrap: wrap;
      justify-content: space-between;
      gap: 0 var(--space-12);
      min-width: 0;
      padding-block: var(--space-8);
      overflow-wrap: anywhere;
    }
    span + span {
      margin-inline-start: auto;
      text-align: end;
    }
    .stacked {
      flex-direction: column;
    }
    .stacked > span {
      margin: 0;
      text-align: start;
    }
    .stacked > :first-child {
      font-size: var(--text-12);
    }
    ion-icon {
      margin-inline-start: var(--space-8);
      font-size: var(--text-20);
      color: var(--muted);
    }
  `,
})
export class ChosenLineComponent {
  readonly label = input.required<string>();
  /**
   * Null, undefined and an empty string all count as nothing chosen: the placeholder takes its
   * place, and the text is muted.
   */
  readonly chosen = input<string | null>();
  readonly placeholder = input<string>();
  /**
   * Unlike `stacked` it has no transform, so it needs a bound boolean: a bare attribute would hand
   * over an empty string.
   */
  readonly disabled = input(false);
  /** What is chosen stands below the label, as in fields. */
  readonly stacked = input(false, { transform: booleanAttribute });
  readonly press = output();
}
