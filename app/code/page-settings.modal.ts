/*
 * Shows the settings shared by all code pages and writes each choice to the theme document as soon
 * as it is made. The modal keeps no copy: the template reads the current value from the theme
 * service's signals, picks the matching explanation, and sends a change to `store`. There is
 * therefore nothing to save or undo when it closes.
 */
import { Component, inject } from '@angular/core';
import { IonList } from '@ionic/angular/ion-list';
import { IonNote } from '@ionic/angular/ion-note';
import { ThemeService } from '../core/theme.service';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { ChoiceFieldComponent } from '../kit/choice-field.component';
import { ModalHeaderComponent } from '../kit/modal-header.component';
import { DATABASE } from '../platform/hosts';

/**
 * Each key does double duty, as the name of a signal on the theme service and as the field in the
 * stored document, so the two names have to agree. `as const` keeps the keys literal, which lets
 * `theme[setting.key]` and the parameter of `store` be checked by type.
 */
const settings = [
  {
    key: 'preloadPages',
    label: 'Load pages',
    choices: [
      { value: false, label: 'Faster' },
      { value: true, label: 'Pre' },
    ],
    on:
      'Preloading pages ensures that pages are loaded before they are navigated to. This can cause a delay when navigating to a page ' +
      'for the first time.',
    off:
      'Faster navigation to pages, but pages may experience some CLS on first load. This is due to the page being loaded after it is ' +
      'navigated to.',
  },
  {
    key: 'hideStandardHeaderPages',
    label: 'Standard header',
    choices: [
      { value: false, label: 'Show' },
      { value: true, label: 'Hide' },
    ],
    on: 'Hides the standard header on pages. This requires you to define a custom header for every custom page.',
    off: 'Shows the standard header on pages. This is the default.',
  },
] as const;

/** What holds for all code pages. Every choice is stored at once. */
@Component({
  selector: 'app-page-settings',
  imports: [ChoiceFieldComponent, IonList, IonNote, ModalHeaderComponent],
  template: `
    <app-modal-header done heading="Settings" />
    <div class="page">
      <ion-list>
        @for (setting of settings; track setting.key) {
          @let isOn = theme[setting.key]();
          <div>
            <app-choice-field
              [label]="setting.label"
              [choices]="setting.choices"
              [value]="isOn"
              (valueChange)="store(setting.key, $event)"
            />
            <ion-note>{{ isOn ? setting.on : setting.off }}</ion-note>
          </div>
        }
      </ion-list>
    </div>
  `,
  styles: `
    ion-note {
      display: block;
      padding: 0 var(--space-16) var(--space-12);
    }
  `,
})
export class PageSettingsModal {
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  protected readonly theme = inject(ThemeService);
  protected readonly settings = settings;

  protected store(key: (typeof settings)[number]['key'], on: unknown) {
    // The key in brackets is computed, so choosing "Hide" merges `{ hideStandardHeaderPages: true
    // }` and names no other field of the theme. The pending write goes to the feedback service,
    // which can then report on it.
    return this.feedback.saved(this.database.doc('theme/theme').merge({ [key]: on }));
  }
}
