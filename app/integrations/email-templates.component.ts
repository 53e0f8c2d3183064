/*
 * Edits a list of template references as a custom control for signal forms. The list lives in the
 * value model, which a bound field reads and writes, while two further signals hold what is being
 * typed until it is added. Pressing an entry opens a dialog from which it can be deleted or sent
 * as a test. Changes put a new array in place of the old one, so the signal notices them.
 */
import { Component, inject, model, output, signal } from '@angular/core';
import type { FormValueControl } from '@angular/forms/signals';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import type { EmailTemplateRef } from '#domain/integrations';
import { AuthService } from '../core/auth.service';
import { Overlays } from '../platform/overlays/overlays.service';
import { NotificationTestService } from './notification-test.service';

/** The mail service's templates that staff can choose elsewhere. Developers name them here; everybody can try them out. */
@Component({
  selector: 'app-email-templates',
  imports: [IonButton, IonIcon, IonInput, IonItem],
  template: `
    @if (developer()) {
      <ion-item>
        <ion-input
          labelPlacement="stacked"
          label="Template"
          placeholder="MyTemplate"
          [value]="typedName()"
          (ionInput)="typedName.set(text($event))"
        />
      </ion-item>
      <ion-item>
        <ion-input
          labelPlacement="stacked"
          label="Template ID"
          placeholder="d-0123456789abcdef0123456789abcdef"
          autocapitalize="off"
          [value]="templateId()"
          (ionInput)="templateId.set(text($event))"
        />
        <ion-button slot="end" fill="clear" aria-label="Add template" (click)="add()">
          <ion-icon slot="icon-only" name="add-circle" aria-hidden="true" />
        </ion-button>
      </ion-item>
    }
    @if (value()?.length) {
      <div class="chips">
        @for (template of value(); track $index) {
          <ion-button
            fill="outline"
            shape="round"
            color="medium"
            [attr.aria-label]="'Template ' + template.name"
            (click)="open(template, $index)"
          >
            <ion-icon slot="start" name="information-circle" aria-hidden="true" />{{ template.name }}
          </ion-button>
        }
      </div>
    }
  `,
  styles: `
    .chips {
      display: flex;
      flex-wrap: wrap;
      justify-content: center;
      gap: var(--space-8);
      padding: var(--space-12) var(--space-16);
    }
  `,
})
export class EmailTemplatesComponent implements FormValueControl<readonly EmailTemplateRef[] | null> {
  private readonly overlays = inject(Overlays);
  private readonly tests = inject(NotificationTestService);
  /**
   * Guards just the two input rows; the entries themselves are shown to everybody once there are
   * some.
   */
  protected readonly developer = inject(AuthService).developer;

  /**
   * Null is a valid value besides the empty list, so both the template and add() allow for it.
   */
  readonly value = model<readonly EmailTemplateRef[] | null>([]);
  readonly touch = output();
  protected readonly typedName = signal('');
  protected readonly templateId = signal('');
  /**
   * Ionic passes the input's text in the event's detail, hence the cast. A null or missing text
   * becomes '', so the signals hold a string in every case.
   */
  protected readonly text = (event: Event) => (event as CustomEvent<{ value?: string | null }>).detail.value ?? '';

  /**
   * Appends at the end and takes null for an empty list, so the first entry turns null into a list
   * of one. Setting both signals to '' also empties the inputs, which are bound to them.
   */
  protected add() {
    const added = { name: this.typedName(), templateId: this.templateId() };
    this.value.update((all) => [...(all ?? []), added]);
    this.typedName.set('');
    this.templateId.set('');
    // Tells the bound form field that somebody has used the control.
    this.touch.emit();
  }

  /**
   * The place is the index in the list. It says which entry to delete, since two entries may have
   * the same name and id. The dialog answers with the role of the button; for 'cancel' neither
   * branch below runs.
   */
  protected async open({ name, templateId }: EmailTemplateRef, place: number) {
    const { role } = await this.overlays.ask({
      header: `Template ${name}`,
      message: `Id: ${templateId}`,
      buttons: [
        { text: 'Cancel', role: 'cancel' },
        { text: 'Delete', role: 'destructive' },
        { text: 'Test', role: 'test' },
      ],
    });
    // toSpliced returns a copy: taking place 1 out of [a, b, c] gives [a, c] and leaves the old
    // array as it was. The pressed entry came from the list, hence the assertion.
    if (role === 'destructive') this.value.update((all) => all!.toSpliced(place, 1));
    if (role === 'test') await this.tests.test('email', templateId);
  }
}
