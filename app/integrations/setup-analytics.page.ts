/*
 * Edits the one settings document that holds the tracking ID. The tabs describe a required field
 * and a warning, and they give both the layout and the rules of the form. The draft holds the
 * record that the form writes into. The editor page receives leave as its step after saving, which
 * goes to the controls and then thanks the user.
 */
import { Component, inject } from '@angular/core';
import { form } from '@angular/forms/signals';
import { Router } from '@angular/router';
import { type AnalyticsSettings, analyticsPath } from '#domain/integrations';
import { splitPath } from '#domain/paths';
import { AnalyticsService } from '../core/analytics.service';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { draft } from '../kit/draft';
import { EditorPageComponent } from '../kit/editor-page.component';
import { type EditorTab, rulesOf } from '../kit/field-rows';
import { help, listRoute } from './help';

const { collection, id } = splitPath(analyticsPath);

/** Under which id the visits of the app are counted. */
@Component({
  selector: 'app-setup-analytics',
  imports: [EditorPageComponent],
  template: `
    <app-editor-page
      heading="Analytics"
      [listRoute]="listRoute"
      [draft]="draft"
      [form]="form"
      [help]="help"
      [texts]="{ added: '', saved: '' }"
      [tabs]="tabs"
      [afterSave]="leave"
    />
  `,
})
export class SetupAnalyticsPage {
  private readonly analytics = inject(AnalyticsService);
  private readonly feedback = inject(UiFeedbackService);
  private readonly router = inject(Router);
  protected readonly help = help;
  protected readonly listRoute = listRoute;

  protected readonly tabs: readonly EditorTab<AnalyticsSettings>[] = [
    {
      value: 'settings',
      label: 'Settings',
      rows: [
        { label: 'Tracking ID', key: 'trackingId', control: 'text', required: true, placeholder: "eg add: 'UA-12345678-1' here" },
        {
          label:
            'Warning. Please ensure you correctly enter your tracking ID or data will not be collected correctly. See our detailed video ' +
            'lessons if you are unsure how to set up your Google Analytics account. Please feel free to contact support with any questions',
          control: 'warning',
          // A function, so the state of the analytics is read whenever the row is evaluated and
          // not once when the page is built.
          when: () => !this.analytics.gaActive(),
        },
      ],
    },
  ];
  protected readonly draft = draft<AnalyticsSettings>({
    collection,
    id: () => id,
    // Null stands for no ID yet; the row above marks the field as required.
    fresh: () => ({ trackingId: null }),
    changeType: 'integration-analytics',
    editOperation: 'set',
    settings: true,
  });
  /**
   * Reads both draft and tabs while the fields are initialised, so it has to stay below them.
   */
  protected readonly form = form(this.draft.record, rulesOf(this.tabs));

  /**
   * An arrow function in a field keeps its "this" when the editor page calls it as a plain
   * function.
   */
  protected readonly leave = async () => {
    // Who saves while they leave goes on to where they want
    if (!this.router.currentNavigation()) await this.router.navigateByUrl('/controls');
    // Waits for the move to the controls, so the alert opens after it. A navigation that was
    // already under way is not waited for.
    await this.feedback.presentAlert(
      'Tracking added',
      'ID added',
      'Thanks for adding Google Analytics to your app. Please contact support should you have any issues.',
    );
  };
}
