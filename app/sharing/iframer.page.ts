/*
 * Shows the app in a frame that staff can shape, together with the HTML that puts the same frame
 * on another website. One signal holds all the measures: the form writes into it, the preview
 * binds to it and the HTML is computed from it, so what is seen and what is copied stay alike. A
 * second signal takes the preview away for a moment to start it afresh.
 */
import { Component, computed, inject, signal } from '@angular/core';
import { FormField, form } from '@angular/forms/signals';
import { DomSanitizer } from '@angular/platform-browser';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonInput } from '@ionic/angular/ion-input';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { environment } from '../environment';
import type { Help } from '../kit/editor-help.modal';
import { StaffPageComponent } from '../kit/staff-page.component';
import { type FrameSettings, frameHtml } from './embed-codes';

const help: Help = {
  paragraphs: [
    'Welcome to the iFrame manager',
    'The iFrame manager allows you to customize a miniature version of your app you can embed and run on your website.',
    'You can modify how the embedded app appears on your website by adjusting the values for height, width, borders, and margins in their ' +
      'respective boxes.',
    "Once you're satisfied with the appearance, you can copy the link at the bottom of the page and paste it into your website to embed a " +
      'miniature version of your app.',
    'If you have any questions, press the button below to watch extensive video lessons on the iFrame manager.',
  ],
  lessons: '',
};

/**
 * The order here is the order of the inputs. `as const` keeps each key a literal, without which
 * `form[field.key]` in the template would not pass the type check; a new measure needs an entry
 * here and in `FrameSettings`.
 */
const fields = [
  { key: 'height', label: 'Height' },
  { key: 'width', label: 'Width' },
  { key: 'minWidth', label: 'Min-Width' },
  { key: 'maxWidth', label: 'Max-Width' },
  { key: 'minHeight', label: 'Min-Height' },
  { key: 'maxHeight', label: 'Max-Height' },
  { key: 'border', label: 'Border' },
  { key: 'margin', label: 'Margin' },
] as const;

/** The app in a frame, as the business's own website can show it. */
@Component({
  selector: 'app-iframer',
  imports: [FormField, IonButton, IonIcon, IonInput, IonSpinner, StaffPageComponent],
  template: `
    <app-staff-page heading="iFrame" badge="Manager" backTo="/controls/marketing" [help]="help">
      <ng-container ngProjectAs="[actions]">
        @if (loading()) {
          <ion-spinner aria-label="Loading" />
        } @else {
          <ion-button fill="clear" aria-label="Refresh" (click)="refresh()">
            <ion-icon slot="icon-only" name="refresh" aria-hidden="true" />
          </ion-button>
        }
      </ng-container>
      <div class="fields">
        @for (field of fields; track field.key) {
          <ion-input class="boxed" labelPlacement="stacked" [label]="field.label" [formField]="form[field.key]" />
        }
      </div>
      @if (!loading()) {
        @let its = settings();
        <iframe
          title="The app on your website"
          frameborder="0"
          [src]="sanitizedLink"
          [attr.height]="its.height"
          [attr.width]="its.width"
          [style.min-width]="its.minWidth"
          [style.max-width]="its.maxWidth"
          [style.min-height]="its.minHeight"
          [style.max-height]="its.maxHeight"
          [style.border]="its.border"
          [style.margin]="its.margin"
        ></iframe>
        <p class="card">{{ html() }}</p>
      }
    </app-staff-page>
  `,
  styles: `
    .fields {
      display: grid;
      grid-template-columns: repeat(auto-fit, minmax(140px, 1fr));
      gap: var(--space-12);
      margin-bottom: var(--space-24);
    }
    iframe {
      display: block;
    }
    /* One press marks all of it */
    p {
      margin-top: var(--space-24);
      font-family: monospace;
      font-size: var(--text-14);
      overflow-wrap: anywhere;
      user-select: all;
    }
  `,
})
export class IframerPage {
  protected readonly help = help;
  protected readonly fields = fields;

  /**
   * Plain text with its unit, passed on as typed. Height and width become attributes of the frame
   * and the others become styles, in the preview as in `frameHtml`.
   */
  protected readonly settings = signal<FrameSettings>({
    height: '800px',
    width: '400px',
    minWidth: '300px',
    maxWidth: '100%',
    minHeight: '500px',
    maxHeight: '90vh',
    border: '1px solid #cccccc',
    margin: '0px auto 0px auto',
  });
  /**
   * Writes straight into `settings`, so each keystroke reshapes the preview and the HTML,
   * half-typed values such as "40" on the way to "400px" included.
   */
  protected readonly form = form(this.settings);
  protected readonly loading = signal(false);

  // Staff stay who they are here: in the frame they are somebody else, as visitors of their website are
  private readonly webLink = environment.hostingURLs[1];
  /**
   * Angular refuses a plain string as the address of a frame, so it is wrapped here. Only the
   * address from the environment may go through this, never something typed, because the wrapping
   * switches off Angular's check. Made once, it stays the same object, and editing a measure
   * doesn't load the frame again.
   */
  protected readonly sanitizedLink = inject(DomSanitizer).bypassSecurityTrustResourceUrl(this.webLink);
  /**
   * Takes the plain address, since `frameHtml` writes it out as text. The template shows the
   * result by interpolation, so the tags appear as characters to copy.
   */
  protected readonly html = computed(() => frameHtml(this.webLink, this.settings()));

  /**
   * While `loading` is true the template removes the frame, and afterwards it creates a new one,
   * which loads the app from the beginning. The measures survive because they live in the signal.
   */
  protected refresh() {
    this.loading.set(true);
    // A fixed second, not tied to the frame having loaded. The spinner replaces the button for
    // that time, so a second press can't start another timer.
    setTimeout(() => this.loading.set(false), 1000);
  }
}
