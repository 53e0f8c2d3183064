/*
 * Edits one fixed settings document for text messages. The path constant is split once into a
 * collection and an id, the draft works on the record found there, and the form is built on that
 * record with rules taken from the tabs. The template hands draft, form and tabs to the shared
 * editor page, and puts a row for a test message inside it. A row added to the tabs therefore
 * reaches both the display and the rules.
 */
import { Component, computed, inject } from '@angular/core';
import { form } from '@angular/forms/signals';
import { type TwilioSettings, twilioPath } from '#domain/integrations';
import { splitPath } from '#domain/paths';
import { AuthService } from '../core/auth.service';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { draft } from '../kit/draft';
import { EditorPageComponent } from '../kit/editor-page.component';
import { type EditorTab, rulesOf } from '../kit/field-rows';
import { help, listRoute } from './help';
import { TestRowComponent } from './test-row.component';

const { collection, id } = splitPath(twilioPath);

/**
 * The keys have to be properties of the settings type, and each should also stand in the empty
 * record of the draft below.
 */
const tabs: readonly EditorTab<TwilioSettings>[] = [
  {
    value: 'settings',
    label: 'Settings',
    rows: [
      { label: 'Account SID', key: 'accountSid', control: 'text', placeholder: `AC${'X'.repeat(32)}` },
      { label: 'Account auth token', key: 'authToken', control: 'secret', placeholder: 'your_auth_token' },
      { label: 'Sender number', key: 'fromNumber', control: 'text', placeholder: '+12345678901' },
      { label: 'Message prefix', key: 'messagePrefix', control: 'text' },
      { label: 'Message appended link', key: 'messageAppendedLink', control: 'text', placeholder: 'https://..' },
    ],
  },
];

/** The service that sends the business's text messages, and what stands in each of them. */
@Component({
  selector: 'app-setup-twilio',
  imports: [EditorPageComponent, TestRowComponent],
  template: `
    <app-editor-page
      heading="Twilio"
      [listRoute]="listRoute"
      [draft]="draft"
      [form]="form"
      [help]="help"
      [texts]="{ added: '', saved: '' }"
      [tabs]="tabs"
      [afterSave]="thank"
    >
      <app-test-row type="text" [text]="testText()" />
    </app-editor-page>
  `,
})
export class SetupTwilioPage {
  private readonly auth = inject(AuthService);
  private readonly feedback = inject(UiFeedbackService);
  protected readonly help = help;
  protected readonly listRoute = listRoute;
  protected readonly tabs = tabs;

  protected readonly draft = draft<TwilioSettings>({
    collection,
    // Takes no route parameter: whoever opens the page edits the same document.
    id: () => id,
    // Names the properties as null instead of leaving them out, because a signal form has fields
    // only for properties that its model holds.
    fresh: () => ({ accountSid: null, authToken: null, fromNumber: null, messagePrefix: null, messageAppendedLink: null }),
    changeType: 'integration-twilio',
    editOperation: 'set',
    secret: 'authToken',
    settings: true,
  });
  /**
   * Has to stand below `draft`, since class fields are set from top to bottom and this one reads
   * the draft's record at once.
   */
  protected readonly form = form(this.draft.record, rulesOf(tabs));

  /**
   * Undefined without a user or a number, which the text below turns into "not provided".
   */
  private readonly phone = computed(() => this.auth.userObject()?.internationalPhone);
  protected readonly testText = computed(
    () =>
      `Press to send a test text message to; "${this.phone() ?? 'not provided'}". (This number can be changed on your profile page). You ` +
      "will then see a 'response' message with a success or failure tag along with a reason you can use for troubleshooting if an error occurs.",
  );

  /**
   * An arrow function, so that `this` still is the page when the editor calls it as a plain value.
   */
  protected readonly thank = () => this.feedback.presentAlert('Saved', null, 'Saved Twilio configuration');
}
