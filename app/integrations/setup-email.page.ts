/*
 * Edits the sender, the API key and the templates of the business's emails in one settings
 * document, with a row for sending a test. The tabs describe the rows and give the form its rules;
 * the templates row is filled in by this page's own template, bound to the matching form field. A
 * second document is followed live, only to decide whether the note about the mail server appears.
 */
import { Component, computed, inject } from '@angular/core';
import { FormField, form } from '@angular/forms/signals';
import { type EmailSenderSettings, type Sending, emailPath, sendingPath } from '#domain/integrations';
import { splitPath } from '#domain/paths';
import { AuthService } from '../core/auth.service';
import { live } from '../core/live';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { draft } from '../kit/draft';
import { EditorPageComponent } from '../kit/editor-page.component';
import { type EditorTab, rulesOf } from '../kit/field-rows';
import { RowDirective } from '../kit/field-rows.component';
import { DATABASE } from '../platform/hosts';
import { EmailTemplatesComponent } from './email-templates.component';
import { help, listRoute } from './help';
import { TestRowComponent } from './test-row.component';

const { collection, id } = splitPath(emailPath);

/** Whom the business's emails come from, and the service that sends them. */
@Component({
  selector: 'app-setup-email',
  imports: [EditorPageComponent, EmailTemplatesComponent, FormField, RowDirective, TestRowComponent],
  template: `
    <app-editor-page
      heading="Sendgrid"
      [listRoute]="listRoute"
      [draft]="draft"
      [form]="form"
      [help]="help"
      [texts]="{ added: '', saved: '' }"
      [tabs]="tabs"
      [afterSave]="thank"
    >
      <ng-template appRow="templates"><app-email-templates [formField]="form.templates" /></ng-template>
      @if (usesMailServer()) {
        <p class="server">
          Emails go through the mail server in the setting <code>SMTP_URL</code>, which whoever runs this app can change. With an API key
          here, they go through Sendgrid instead.
        </p>
      }
      <app-test-row type="email" [text]="testText()" />
    </app-editor-page>
  `,
  styles: `
    .server {
      margin: var(--space-16);
      color: var(--muted);
    }
  `,
})
export class SetupSendgrid {
  private readonly auth = inject(AuthService);
  private readonly feedback = inject(UiFeedbackService);
  protected readonly help = help;
  protected readonly listRoute = listRoute;

  protected readonly tabs: readonly EditorTab<EmailSenderSettings>[] = [
    {
      value: 'settings',
      label: 'Settings',
      rows: [
        { label: 'Sender email', key: 'senderEmail', control: 'email', required: true, placeholder: 'hello@example.com' },
        { label: 'Sender name', key: 'senderName', control: 'text', placeholder: "eg. 'Support' or 'John Doe'" },
        { label: 'API key', key: 'apiKey', control: 'secret', placeholder: 'SG.XXXXXXXXXXXXXXXX.XXXXXXXXXXXXXXX' },
        { label: 'Subject prefix', key: 'subjectPrefix', control: 'text', placeholder: "eg 'Notification from yourappname: '" },
        {
          label: 'Template',
          key: 'templates',
          control: 'own',
          // Developers see the row even when it is empty, because they are the ones who can add
          // templates. For others, null and an empty list both hide it, and one template is enough
          // to show it.
          when: ({ templates }) => this.auth.developer() || !!templates?.length,
        },
      ],
    },
  ];
  /**
   * Names apiKey as the secret of the record, the same field that the row above edits with the
   * 'secret' control.
   */
  protected readonly draft = draft<EmailSenderSettings>({
    collection,
    id: () => id,
    // Lists each field that the rows edit, empty ones as null or []. A signal form derives its
    // fields from the keys of its model, and the template binds form.templates directly.
    fresh: () => ({ senderEmail: null, senderName: null, subjectPrefix: null, templates: [], apiKey: null }),
    changeType: 'integration-sendgrid',
    editOperation: 'set',
    secret: 'apiKey',
    settings: true,
  });
  protected readonly form = form(this.draft.record, rulesOf(this.tabs));

  private readonly database = inject(DATABASE);
  /**
   * Has no value until the document arrives, so it is read with optional chaining below.
   */
  private readonly sending = live(() => this.database.doc<Sending>(sendingPath));
  /**
   * Looks at the draft and not at what is stored, so the note reacts while somebody types. With
   * email set in the sending document and no key, it shows; the first character of a key hides it.
   */
  protected readonly usesMailServer = computed(() => !!this.sending()?.email && !this.draft.record().apiKey);

  /**
   * Names the address of whoever is signed in. A missing user, a missing email and an empty one
   * all read as "not provided".
   */
  protected readonly testText = computed(
    () =>
      `Press to send a test email to; "${this.auth.userObject()?.email || 'not provided'}". You will then see a 'response' message with a ` +
      'success or failure tag along with a reason you can use for troubleshooting if an error occurs.',
  );

  /**
   * Returns the promise of the alert, so whoever calls it can wait until it is done.
   */
  protected readonly thank = () =>
    this.feedback.presentAlert(
      'Sender added',
      null,
      'Thanks for adding an email sender to your app. Please contact support should you have any issues.',
    );
}
