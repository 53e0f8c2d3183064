/*
 * Shows the address that outside senders post to and sends a real request there as a test. For a
 * new endpoint the request is composed from the form and written into the field that was handed
 * in; for a stored one, the text in its record is sent. Both ways end in the same JSON text, which
 * is looked at for notifications, confirmed if need be and then posted.
 */
import { Component, computed, inject, input, signal } from '@angular/core';
import { FormField, form } from '@angular/forms/signals';
import type { FieldTree } from '@angular/forms/signals';
import { IonButton } from '@ionic/angular/ion-button';
import { firstValueFrom } from 'rxjs';
import { newsPath } from '#domain/notifications';
import { type EndpointImportRequest, type WebhookRecord, dataEndpointPath } from '#domain/webhooks';
import { CloudApi } from '../core/cloud-api';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { environment } from '../environment';
import { CodeFieldComponent } from '../kit/code-field.component';
import type { Draft } from '../kit/draft';
import type { FieldRow } from '../kit/field-rows';
import { FieldRowsComponent } from '../kit/field-rows.component';
import { Overlays } from '../platform/overlays/overlays.service';

/**
 * Data is text here and not a value, since it may be invalid JSON while somebody is typing.
 */
type Composed = Omit<EndpointImportRequest, 'data'> & { data: string };

/**
 * Choices come in the order in which the labels are written.
 */
const named = (labels: Record<string, string>) => Object.entries(labels).map(([value, label]) => ({ value, label }));
const indented = (value: unknown) => JSON.stringify(value, null, 2);

/**
 * The email is asked for only while the path contains "{uid}", as in "notes/{uid}"; without that
 * the row stays hidden.
 */
const rows: readonly FieldRow<Composed>[] = [
  { label: 'Data path', key: 'path', control: 'text' },
  { label: 'User email', key: 'userEmail', control: 'email', when: ({ path }) => !!path?.includes('{uid}') },
  {
    label: 'Data type',
    key: 'dataType',
    control: 'choice',
    choices: named({
      raw: 'Raw',
      notification: 'Notification',
      user_group: 'Segment',
      user_record: 'User record',
      bookable_placeholder: 'Bookable placeholder',
    }),
  },
  {
    label: 'Data operation',
    key: 'importType',
    control: 'choice',
    choices: named({ add: 'Add', update: 'Update', delete: 'Delete', set: 'Set' }),
  },
];

/** Where outside senders post to, and a request to try it with. A new endpoint composes that, a stored one keeps it. */
@Component({
  selector: 'app-import-test',
  imports: [CodeFieldComponent, FieldRowsComponent, FormField, IonButton],
  template: `
    <p class="address">{{ address }}</p>
    <p>Whoever posts to it adds the password below as "password". Without one, only staff can import.</p>
    @if (draft().state() === 'new') {
      <app-field-rows [rows]="rows" [form]="form" />
      <app-code-field label="Data" language="json" [formField]="form.data" />
    } @else {
      <app-code-field label="Import data" language="json" [value]="shown()" (valueChange)="field()().value.set($event ?? '')" />
    }
    <ion-button expand="block" fill="clear" (click)="testImport()">Test</ion-button>
  `,
  styles: `
    :host {
      display: block;
      --code-height: 320px;
    }
    p {
      margin: 0;
      padding: 0 var(--space-16) var(--space-16);
      color: var(--muted);
      font-size: var(--text-14);
    }
    .address {
      padding-top: var(--space-16);
      overflow-wrap: anywhere;
      user-select: text;
    }
    app-code-field {
      display: block;
      padding-inline: var(--space-16);
    }
  `,
})
export class ImportTestComponent {
  private readonly cloud = inject(CloudApi);
  private readonly feedback = inject(UiFeedbackService);
  private readonly overlays = inject(Overlays);
  readonly draft = input.required<Draft<WebhookRecord>>();
  readonly field = input.required<FieldTree<string>>();

  protected readonly address = `${environment.functionsURL}/${dataEndpointPath}`;
  protected readonly rows = rows;
  /**
   * Starts with data that is valid JSON, so that a test can be composed before anything is typed
   * there.
   */
  private readonly composed = signal<Composed>({
    path: '',
    userEmail: '',
    dataType: 'raw',
    importType: 'set',
    data: indented({ example: '123' }),
  });
  protected readonly form = form(this.composed);

  /** Easy to read until somebody edits it. */
  protected readonly shown = computed(() => {
    // Laid out only while it equals the stored text. Doing so during editing would rewrite the
    // text with each key pressed. What cannot be parsed is shown as it is.
    const { importData } = this.draft().record();
    return importData && importData === this.draft().stored()?.importData ? (readable(importData) ?? importData) : importData;
  });

  /**
   * Stops before posting if the text is no JSON or if the question is declined.
   */
  protected async testImport() {
    // Composing also fills the field, and that happens before the question below, so it stays
    // filled even if the answer is no.
    const request = this.draft().state() === 'new' ? this.compose() : readable(this.draft().record().importData);
    if (!request) return this.feedback.presentToast('This is no valid JSON', 2000);
    const { dataType, path } = JSON.parse(request) as Partial<EndpointImportRequest>;
    // Either the data type or the path is enough. Leading slashes are dropped and the first part
    // is compared, so "//a/b" counts as "a".
    const isNews = dataType === 'notification' || path?.replace(/^\/+/, '').split('/')[0] === newsPath;
    const question = 'This test makes a real notification. It goes to everybody whom its data names, or to all members.';
    if (isNews && !(await this.overlays.confirm('Send it?', question, 'Send'))) return undefined;
    // The request starts here, because firstValueFrom subscribes at once; busy() below only waits
    // for it.
    const sent = firstValueFrom(this.cloud.post(dataEndpointPath, JSON.parse(request)));
    // Turns both outcomes into a value, null for success and the message for failure, so that a
    // refused import does not reject inside busy().
    const failed = await this.overlays.busy(() =>
      sent.then(
        () => null,
        ({ message }: Error) => message,
      ),
    );
    return failed ? this.feedback.presentAlert('Test', null, failed) : this.feedback.presentToast('Imported', 1000);
  }

  /** What was tried last is what the endpoint will keep. */
  private compose(): string | null {
    const { path, userEmail, data, dataType, importType } = this.composed();
    const parsed = readable(data);
    // Leaves before the field is set, so invalid data does not replace what was composed earlier.
    if (!parsed) return null;
    // The data is parsed again to go in as a value: {"example": "123"} becomes an object within
    // the request, not a quoted string.
    const request = indented({ path: path ?? '', userEmail: userEmail ?? '', data: JSON.parse(parsed), dataType, importType });
    this.field()().value.set(request);
    return request;
  }
}

/**
 * Checks and lays out in one go: the text comes back indented by two spaces, or null if it cannot
 * be parsed. Callers use that null as their test for valid JSON.
 */
function readable(text: string | null): string | null {
  try {
    return indented(JSON.parse(text ?? ''));
  } catch {
    return null;
  }
}
