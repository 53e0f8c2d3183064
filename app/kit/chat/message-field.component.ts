import { Component, input, model, output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonTextarea } from '@ionic/angular/ion-textarea';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { coveredByKeyboard } from '../../platform/phone/keyboard';

/**
 * Where people write a message, at the foot of a chat. What else they can send stands in front of it, and what is marked `end` in the
 * place of the send button while there is nothing to send.
 */
@Component({
  selector: 'app-message-field',
  imports: [IonButton, IonIcon, IonTextarea, IonToolbar],
  template: `
    <ion-toolbar [style.padding-bottom.px]="keyboard()">
      <div class="foot">
        <ng-content />
        @if (instead() !== undefined) {
          <div class="instead">{{ instead() }}</div>
        } @else {
          <ion-textarea
            class="boxed"
            autoGrow
            autocapitalize="sentences"
            aria-label="Message"
            placeholder="Write a message"
            [rows]="1"
            [value]="text()"
            (ionInput)="text.set($event.detail.value ?? '')"
            (keydown.enter)="enter($event)"
            (ionFocus)="writing.emit(true)"
            (ionBlur)="writing.emit(false)"
          />
        }
        @if (ready() || text()) {
          <!-- Taking the focus would close the phone's keyboard -->
          <ion-button aria-label="Send" (mousedown)="$event.preventDefault()" (click)="send.emit()">
            <ion-icon slot="icon-only" name="send" aria-hidden="true" />
          </ion-button>
        } @else {
          <ng-content select="[end]" />
        }
      </div>
    </ion-toolbar>
  `,
  styles: `
    .foot {
      display: flex;
      align-items: flex-end;
      gap: var(--space-8);
    }
    ion-textarea {
      flex: 1;
      min-height: 44px;
      max-height: 30vh;
      overflow-y: auto;
      --padding-top: 10px;
      --padding-bottom: 10px;
    }
    .instead {
      flex: 1;
      align-self: center;
      color: var(--muted);
    }
    ion-button {
      margin: 0;
      --padding-start: var(--space-12);
      --padding-end: var(--space-12);
    }
  `,
})
export class MessageFieldComponent {
  protected readonly keyboard = coveredByKeyboard();

  readonly text = model('');
  /** What stands there while something else than a text is sent. */
  readonly instead = input<string>();
  /** That is chosen. */
  readonly ready = input(false);
  readonly send = output();
  /** Somebody begins to write, or stops. */
  readonly writing = output<boolean>();

  /** As in every chat: with a real keyboard it sends, and begins a new line together with Shift. */
  protected enter(event: Event) {
    const { shiftKey, isComposing } = event as KeyboardEvent;
    if (shiftKey || isComposing || !this.text() || matchMedia('(pointer: coarse)').matches) return;
    event.preventDefault();
    this.send.emit();
  }
}
