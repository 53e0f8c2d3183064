/*
 * Shows staff the badges that lead to the app, with HTML they can copy into another website. A
 * live document with the display settings yields the store links, and from these one computed list
 * derives the picture, the link and the markup of each badge. The template then has two cases: a
 * badge with a link can be opened and copied, one without is faded and names the setting it waits
 * for. One switch shows or hides the code of all badges together.
 */
import { Component, computed, inject, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { type AppDisplayConfig, displayPath, storeLinks } from '#domain/app-links';
import { live } from '../core/live';
import { TuvoService } from '../core/tuvo.service';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { environment } from '../environment';
import type { Help } from '../kit/editor-help.modal';
import { EmptyComponent } from '../kit/empty.component';
import { ListRowComponent } from '../kit/list-row.component';
import { StaffPageComponent } from '../kit/staff-page.component';
import { openInBrowser } from '../platform/phone/browser';
import { badgeHtml } from './embed-codes';

const help: Help = {
  paragraphs: [
    'Welcome to the badges manager',
    'The badges manager allows you to copy code for badges that promote your app on your website.',
    "Click the :code: button to reveal a box at the bottom of the badges. Press the ':clipboard: Copy HTML' button to copy the code for " +
      'that banner and paste it onto your website for use.',
    'If you have any questions, press the button below to watch extensive video lessons on the badges manager.',
  ],
  lessons: '',
};

/**
 * Only the first hosting address is used here. It is both the target of the web badge and the
 * start of each picture's address, so changing it alters all the HTML that is copied from then on.
 */
const [webLink] = environment.hostingURLs;

/** Pictures for the business's own website that lead to the app. */
@Component({
  selector: 'embedding-manager',
  host: { class: 'grid' },
  imports: [EmptyComponent, IonButton, IonIcon, ListRowComponent, StaffPageComponent],
  template: `
    <app-staff-page heading="Badges" badge="Manager" backTo="/controls/marketing" [help]="help">
      <ion-button actions fill="clear" aria-label="Code" [attr.aria-pressed]="showCode()" (click)="showCode.set(!showCode())">
        <ion-icon slot="icon-only" name="code" aria-hidden="true" />
      </ion-button>
      @if (display.loading() || display.error()) {
        <app-empty [of]="display" />
      } @else {
        <div class="badges">
          @for (badge of badges(); track badge.name) {
            <section class="card" [attr.aria-label]="badge.label">
              @if (badge.link; as link) {
                <button type="button" (click)="launch(link)"><img [src]="badge.image" [alt]="badge.label" /></button>
                @if (showCode()) {
                  <pre tabindex="0">{{ badge.html }}</pre>
                  <ion-button shape="round" size="small" fill="outline" (click)="copy(badge.html, badge.name)">
                    <ion-icon slot="start" name="clipboard" aria-hidden="true" />Copy HTML
                  </ion-button>
                }
                <div class="list">
                  <app-list-row heading="src" [line]="badge.image" />
                  <app-list-row heading="href" [line]="link" />
                </div>
              } @else {
                <img class="faded" [src]="badge.image" [alt]="badge.label" />
                <p>
                  The app isn't in this store yet. Once it is, <code>{{ badge.setting }}</code> in the settings of the backend leads there.
                </p>
              }
            </section>
          }
        </div>
      }
    </app-staff-page>
  `,
  styles: `
    .badges {
      display: grid;
      grid-template-columns: repeat(auto-fit, minmax(min(100%, 280px), 1fr));
      gap: var(--space-16);
    }
    .card {
      margin: 0;
      text-align: center;
    }
    button {
      border: 0;
      border-radius: var(--button-radius);
      padding: 0;
      background: none;
      cursor: pointer;
    }
    img {
      display: block;
      margin: 0 auto;
    }
    .faded {
      opacity: 0.4;
    }
    pre {
      height: 80px;
      margin: var(--space-12) 0 var(--space-4);
      overflow: auto;
      border-radius: var(--picture-radius);
      padding: var(--space-8);
      background: var(--ground);
      font-size: var(--text-12);
      text-align: start;
      user-select: text;
    }
    .list {
      margin-top: var(--space-12);
      text-align: start;
      overflow-wrap: anywhere;
      user-select: text;
    }
    p {
      margin: var(--space-12) 0 0;
      color: var(--muted);
      font-size: var(--text-14);
      text-wrap: balance;
    }
  `,
})
export class EmbeddingManager {
  private readonly tuvo = inject(TuvoService);
  private readonly feedback = inject(UiFeedbackService);
  protected readonly help = help;
  protected readonly launch = openInBrowser;
  /**
   * Shared by all cards and reported to screen readers as the pressed state of the button. A badge
   * without a link shows no code in either position.
   */
  protected readonly showCode = signal(false);

  /**
   * The null stands in while there is no document. The template also asks this object whether it
   * is loading or has failed, and draws no badges in either case, so a store link that hasn't
   * arrived isn't mistaken for a missing one.
   */
  protected readonly display = live(() => this.tuvo.firestore.doc<{ config: AppDisplayConfig }>(displayPath(this.tuvo.appId)), null);
  /**
   * Depends on `display`, so a store link that is added while the page is open turns the faded
   * badge into a working one without a reload.
   */
  protected readonly badges = computed(() => {
    // Without a document this passes undefined on, so `storeLinks` has to cope with missing
    // settings.
    const { appstoreLink, playstoreLink } = storeLinks(this.display()?.config);
    // The name must differ from badge to badge, because the template tracks the cards by it; it
    // also begins the message after copying. The setting is shown only when the link is missing.
    // The web badge has none to name, as its link comes from the environment and not from the
    // document.
    return [
      { name: 'Appstore', label: 'Download for iPhone', file: 'iphone', link: appstoreLink, setting: 'IOS_STORE_ID' },
      { name: 'Playstore', label: 'Get it for Android', file: 'android', link: playstoreLink, setting: 'ANDROID_STORE_ID' },
      { name: 'Applink', label: 'Open the web app', file: 'web', link: webLink, setting: '' },
    ].map((badge) => {
      // A full address is needed, because the HTML ends up on another website, where a path alone
      // would point to that site's own files. For the file "iphone" it ends in
      // /assets/badges/iphone.svg.
      const image = `${webLink}/assets/badges/${badge.file}.svg`;
      // Markup is built only when there is a link, which `badgeHtml` requires as a string. The
      // empty text of the other case never shows, since the template reads `html` only inside the
      // branch with a link.
      return { ...badge, image, html: badge.link ? badgeHtml({ label: badge.label, image, link: badge.link }) : '' };
    });
  });

  /**
   * The message waits for the result of the copying and stays away when that is falsy, so nobody
   * is told of code that isn't in the clipboard. For the first badge it reads "Appstore code is in
   * clipboard".
   */
  protected async copy(html: string, name: string) {
    if (await this.feedback.copied(html)) await this.feedback.presentAlert('Copied', null, `${name} code is in clipboard`);
  }
}
