/*
 * Shows a text that its parent wrote, with a button beside it that asks the shared test service to
 * send a message of the given type. The row itself neither finds the recipient nor handles the
 * outcome.
 */
import { Component, inject, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { NotificationTestService } from './notification-test.service';

/** Says where a test message goes, and sends it. */
@Component({
  selector: 'app-test-row',
  imports: [IonButton, IonIcon],
  template: `
    <div class="card">
      <p>{{ text() }}</p>
      <ion-button fill="clear" aria-label="Send a test" (click)="service.test(type())">
        <ion-icon slot="icon-only" name="send" aria-hidden="true" />
      </ion-button>
    </div>
  `,
  styles: `
    .card {
      display: flex;
      align-items: center;
      gap: var(--space-16);
      margin-top: var(--space-24);
      padding: var(--space-16);
    }
    p {
      flex: 1;
      min-width: 0;
      margin: 0;
      color: var(--muted);
      font-size: var(--text-14);
      line-height: 1.5;
      overflow-wrap: anywhere;
    }
  `,
})
export class TestRowComponent {
  /**
   * Not private, because the template calls it directly.
   */
  protected readonly service = inject(NotificationTestService);
  readonly type = input.required<'email' | 'text'>();
  /**
   * Only shown. A number or address named in it has no influence on where the message goes.
   */
  readonly text = input.required<string>();
}
