/*
 * Shows staff's own markup, driven by two signals. `page` holds the record, first from the list
 * that `CodePages` has and then from the stored document, and its tags, header and footer decide
 * which parts the screen has. `running` follows `page` while the screen is visible and gives the
 * markup itself once its scripts are in. The frame can therefore appear before its contents.
 */
import { Component, computed, inject, input } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonHeader } from '@ionic/angular/ion-header';
import { type CodePageRecord, shownPage } from '#domain/code-blocks';
import { compareValues } from '#domain/queries';
import { CodePages } from '../../core/code-pages';
import { live, onScreen } from '../../core/live';
import { SanitizePipe } from '../../core/sanitize.pipe';
import { ThemeService } from '../../core/theme.service';
import { GoneComponent } from '../../kit/page/gone.component';
import { NavbarComponent } from '../../kit/page/navbar.component';
import { namePage } from '../../kit/page/page-name';
import { TabbarComponent } from '../../kit/page/tabbar.component';
import { DATABASE } from '../../platform/hosts';
import { runningCode } from '../running-code';

/** A whole page that staff wrote themselves. It follows every save, and its scripts run as long as it is on screen. */
@Component({
  selector: 'app-page',
  imports: [GoneComponent, IonContent, IonFooter, IonHeader, NavbarComponent, SanitizePipe, TabbarComponent],
  template: `
    @let its = page();
    @if (its) {
      @if (theme.hideStandardHeaderPages()) {
        @if (!its.tags.includes('no_header')) {
          <ion-header class="customPageIonHeader" [translucent]="its.tags.includes('header_translucent')">
            <div [innerHTML]="running()?.header | sanitize: running()"></div>
          </ion-header>
        }
      } @else if (!its.header) {
        <app-navbar />
      }
      <ion-content
        class="customPageIonContent"
        [fullscreen]="its.tags.includes('content_fullscreen')"
        [scrollEvents]="true"
        (ionScroll)="theme.onContentScroll($event)"
        [innerHTML]="running()?.body | sanitize: running()"
      />
    } @else {
      @if (isMissing()) {
        <app-navbar />
      }
      <ion-content>
        @if (isMissing()) {
          <app-gone [of]="stored" icon="document-outline" />
        }
      </ion-content>
    }
    @if (its?.footer) {
      <ion-footer class="customPageIonFooter"><div [innerHTML]="running()?.footer | sanitize: running()"></div></ion-footer>
    } @else {
      <app-tabbar />
    }
  `,
})
export class PagePage {
  private readonly database = inject(DATABASE);
  private readonly known = inject(CodePages).pages;
  protected readonly theme = inject(ThemeService);

  readonly pid = input.required<string>();
  protected readonly stored = live(() => this.database.doc<CodePageRecord>(`pages/${this.pid()}`));
  /**
   * Undefined means that no answer has come yet, so only null or an error counts as missing. Until
   * then, a page that isn't known either leaves the content area empty.
   */
  protected readonly isMissing = computed(() => this.stored() === null || !!this.stored.error());

  /**
   * Equality by content matters here: when the stored document replaces an equal known copy, the
   * signal doesn't change, and `runningCode` doesn't end and restart the scripts.
   */
  protected readonly page = computed(
    () => {
      // Null is an answer too, so a page that doesn't exist doesn't fall back to the known copy.
      const record = this.stored() === undefined ? this.known().find(({ id }) => id === this.pid()) : this.stored();
      return record ? shownPage(record, this.pid()) : null;
    },
    { equal: (a, b) => compareValues(a, b) === 0 },
  );
  private readonly shown = onScreen();
  /**
   * Off screen the code is null, which ends the scripts and empties the markup; on return
   * everything starts afresh. When a save changes the page, the former markup stays until the new
   * one is ready.
   */
  protected readonly running = runningCode(
    computed(() => (this.shown() ? this.page() : null)),
    ({ scripts }) => [scripts],
  );

  constructor() {
    namePage(() => {
      const page = this.page();
      return page && { name: page.title, icon: page.headingIcon };
    });
  }
}
