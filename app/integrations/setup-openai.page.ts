/*
 * Writes an API key to one fixed document and reports the outcome. The typed key and the saving
 * flag together decide whether the save button can be pressed. A refusal that is to be expected
 * becomes an ordinary message, while other errors stay errors for the feedback service.
 */
import { Component, inject, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { DocumentError } from '#domain/documents';
import { openAiPath } from '#domain/integrations';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { SecretFieldComponent } from '../kit/secret-field.component';
import { StaffPageComponent } from '../kit/staff-page.component';
import { DATABASE } from '../platform/hosts';
import { listRoute } from './help';

/** Takes the key of the AI service, once. */
@Component({
  selector: 'app-setup-openai',
  host: { class: 'form' },
  imports: [IonButton, IonIcon, SecretFieldComponent, StaffPageComponent],
  template: `
    <app-staff-page heading="Open AI" [backTo]="listRoute">
      <ion-button actions shape="round" aria-label="Save" [disabled]="!submitable()" (click)="submit()">
        <ion-icon slot="icon-only" name="save" aria-hidden="true" />
      </ion-button>
      <div class="list"><app-secret-field label="API key" placeholder="**********" [(value)]="apiKey" /></div>
    </app-staff-page>
  `,
})
export class SetupOpenaiPage {
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  protected readonly listRoute = listRoute;

  protected readonly apiKey = signal<string | null>(null);
  private readonly saving = signal(false);
  /** An empty key would take the place of the only one that can be stored. */
  protected readonly submitable = () => !!this.apiKey() && !this.saving();

  /**
   * The flag goes up before the write starts and comes down after the messages, which keeps the
   * button disabled in between.
   */
  protected async submit() {
    this.saving.set(true);
    const write = this.database
      .doc(openAiPath)
      .set({ apiKey: this.apiKey() })
      .then(
        () => 'Saved API key',
        (error: unknown) => {
          // A denied write is read as a key being there already, so the promise resolves with this
          // text. Anything else is thrown again and leaves the promise rejected.
          if (error instanceof DocumentError && error.code === 'denied') return 'The API key already exists. You cannot update it.';
          throw error;
        },
      );
    // The same promise is awaited twice, which does not write twice: saved() decides whether to go
    // on, and the second await only fetches the text.
    if (await this.feedback.saved(write)) await this.feedback.presentToast(await write, 1000);
    this.saving.set(false);
  }
}
