/*
 * Draws one foldable line with a mark for its state and, while it is open, the projected content
 * below. The parent passes the state in and gets two things back: the fold through the two-way
 * `open`, and a press on the cross through `remove`. Nothing is settled or cleared in here, so the
 * parent has to undo the choice itself and then lower `done`.
 */
import { Component, booleanAttribute, input, model, output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';

/**
 * One of the things that staff settle about a customer. Its line says whether that is done, or has to be, and opens what there is to
 * choose. Without `opens` it only says so.
 */
@Component({
  selector: 'app-pos-part',
  imports: [IonButton, IonIcon, IonItem, IonLabel],
  template: `
    <div class="line">
      <ion-item
        [button]="opens()"
        [detail]="false"
        [attr.aria-expanded]="opens() ? open() : null"
        (click)="opens() ? open.set(!open()) : null"
      >
        <ion-icon slot="start" color="primary" [name]="icon()" aria-hidden="true" />
        <ion-label class="ion-text-wrap">
          <h3>{{ heading() }}</h3>
          @if (line()) {
            <p>{{ line() }}</p>
          }
        </ion-label>
        @if (missing()) {
          <ion-icon slot="end" color="danger" name="warning" aria-label="Missing" />
        } @else if (done()) {
          <ion-icon slot="end" color="success" name="checkmark-circle" aria-label="Done" />
        }
        @if (opens()) {
          <ion-icon slot="end" class="fold" [name]="open() ? 'chevron-up' : 'chevron-down'" aria-hidden="true" />
        }
      </ion-item>
      @if (done() && removable()) {
        <ion-button fill="clear" color="medium" [attr.aria-label]="'Remove ' + heading()" (click)="remove.emit()">
          <ion-icon slot="icon-only" name="close-circle" aria-hidden="true" />
        </ion-button>
      }
    </div>
    @if (open()) {
      <div class="content"><ng-content /></div>
    }
  `,
  styles: `
    :host {
      display: block;
    }
    .line {
      display: flex;
      align-items: center;
    }
    ion-item {
      flex: 1;
      min-width: 0;
    }
    .fold {
      font-size: var(--text-20);
      color: var(--muted);
    }
    .content {
      border-top: 1px solid var(--ion-border-color);
      padding-bottom: var(--space-12);
    }
  `,
})
export class PartComponent {
  readonly heading = input.required<string>();
  readonly line = input<string | null>();
  readonly icon = input.required<string>();
  readonly opens = input(true, { transform: booleanAttribute });
  /**
   * Projected content is created by the parent even while this is false; it is only not attached
   * to the page.
   */
  readonly open = model(false);
  readonly done = input(false, { transform: booleanAttribute });
  /**
   * Wins over `done`: with both true the warning is drawn and not the tick.
   */
  readonly missing = input(false);
  /**
   * Counts only together with `done`, so a part that is not settled yet shows no cross.
   */
  readonly removable = input(true);
  /**
   * Its button stands beside the line and not inside it, so a press on the cross does not fold or
   * unfold the part.
   */
  readonly remove = output();
}
