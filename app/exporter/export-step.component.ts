/*
 * Draws a card whose header is a button and whose body is whatever the parent projects into it.
 * The parent supplies number, wording and state of completion, while pressing the header flips the
 * open state and reports it back. Being done and being open are independent, so a finished step
 * doesn't close by itself.
 */
import { Component, input, model } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';

/** One step of the way to a file. It says by itself whether it is done, and opens when it is pressed. */
@Component({
  selector: 'app-export-step',
  imports: [IonIcon],
  template: `
    <section class="card">
      <button type="button" [attr.aria-expanded]="open()" (click)="open.set(!open())">
        <ion-icon
          [name]="done() ? 'checkmark-circle' : 'ellipse-outline'"
          [color]="done() ? 'success' : 'medium'"
          [attr.aria-label]="done() ? 'done' : null"
          [attr.aria-hidden]="!done()"
        />
        <span>
          <small>Step {{ number() }}</small>
          <strong>{{ heading() }}</strong>
          <span class="line">{{ line() }}</span>
        </span>
        <ion-icon [name]="open() ? 'chevron-up' : 'chevron-down'" aria-hidden="true" />
      </button>
      @if (open()) {
        <div class="content"><ng-content /></div>
      }
    </section>
  `,
  styles: `
    :host {
      display: block;
      margin-bottom: var(--space-12);
    }
    .card {
      padding: 0;
    }
    button {
      display: flex;
      gap: var(--space-12);
      align-items: center;
      width: 100%;
      padding: var(--space-12) var(--space-16);
      background: none;
      color: inherit;
      font: inherit;
      text-align: start;
    }
    button > span {
      flex: 1;
      min-width: 0;
    }
    ion-icon {
      flex: none;
      font-size: 22px;
    }
    small,
    .line {
      display: block;
      color: var(--muted);
      font-size: var(--text-12);
    }
    .line {
      font-size: var(--text-14);
      overflow-wrap: anywhere;
    }
    .content {
      padding: 0 var(--space-16) var(--space-16);
    }
  `,
})
export class ExportStepComponent {
  readonly number = input.required<number>();
  readonly heading = input.required<string>();
  readonly line = input.required<string>();
  /**
   * Chooses only the icon and its label: a finished step is read out as "done", while the outline
   * of an unfinished one is hidden from screen readers.
   */
  readonly done = input.required<boolean>();
  /**
   * A model, so the parent may bind it both ways or leave it closed at first. Closing takes the
   * content off the page, but the parent has created it and its state stays.
   */
  readonly open = model(false);
}
