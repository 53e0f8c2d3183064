/*
 * Edits a plain list of links that is either the staff pages of a location or the pages for store
 * screenshots. The address decides once, when the component is built, and that choice then sets
 * the help, the field, the document and the actions of the entries. Staff pages are stored under
 * the location, screenshots in the theme document. While the list is empty, an explanation is
 * shown as well.
 */
import { Component, computed, inject, linkedSignal } from '@angular/core';
import { form } from '@angular/forms/signals';
import { Router } from '@angular/router';
import type { MenuEntry } from '#domain/menu';
import { linkOpener } from '../../core/open-link';
import { StaffDisplayService } from '../../core/staff-display.service';
import { ThemeService } from '../../core/theme.service';
import { draft } from '../../kit/draft';
import { EditorPageComponent } from '../../kit/editor-page.component';
import { type Any, type EditorTab, rulesOf } from '../../kit/field-rows';
import { Overlays } from '../../platform/overlays/overlays.service';
import { isNative } from '../../platform/phone/device';
import { screenshotsHelp, staffPagesHelp } from './help';
import { menuEntries } from './menu-entry';

/** Where else staff find a page of theirs, by what its address holds. */
function isSpecialType(route: string | null | undefined) {
  // Tested first, so a route holding both markers counts as 'user-detail'. Without a route the
  // result is null.
  if (route?.includes('uid=uid')) return 'user-detail';
  return route?.includes('display=control') ? 'controls' : null;
}

/**
 * The role carries the query to append, so the answer of the dialog already says what to add to
 * the route.
 */
const devices = [
  { text: 'iPhone (notch or island)', role: 'screenshotSafeTopPx=55&screenshotSafeBottomPx=30&forceMenu=true' },
  { text: 'Android (camera)', role: 'screenshotSafeTopPx=30&forceMenu=true' },
];

/** The pages that the staff of a location have at hand, or those of which the stores show pictures: the address says which. */
@Component({
  selector: 'staff-navigation-manager',
  imports: [EditorPageComponent],
  template: `
    <app-editor-page
      listRoute="/controls/theme"
      [heading]="isScreenshots ? 'Screenshots' : 'Staff pages'"
      [draft]="$any(draft)"
      [form]="form"
      [help]="help"
      [texts]="{ added: 'Saved', saved: 'Saved' }"
      [tabs]="tabs"
    >
      @if (isEmpty()) {
        @if (isScreenshots) {
          <p>
            When we deploy your app to the App Store & Play Store we will automatically select the most relevant pages to show in your
            screenshots based on the features you have setup and how many screenshots are currently allowed in each store.
          </p>
          <p>Accordingly you do not have to select which screenshots you want.</p>
          <p>
            However, if you would like very specific or limited numbers of screenshots to be created, you can select the links to these
            pages here and we will add them to your app’s App Store & Play Store listings during the next deployment/update.
          </p>
        } @else {
          <p>
            You can add a list of pages for your staff to quickly access here. If you include the query param "?uid=uid" in the page’s link
            these pages will be displayed in users and can be launched with the uid replaced. Similar for ?display=control
          </p>
        }
      }
    </app-editor-page>
  `,
  styles: `
    p {
      margin: var(--space-12) var(--space-16);
      color: var(--muted);
      line-height: 1.5;
    }
  `,
})
export class StaffNavigationManager {
  private readonly overlays = inject(Overlays);
  private readonly router = inject(Router);
  private readonly openLink = linkOpener();
  private readonly staff = inject(StaffDisplayService);
  private readonly theme = inject(ThemeService);

  /**
   * Must stay above help, field, tabs and draft, whose initialisers read it. It does not change
   * afterwards, even if the address does.
   */
  protected readonly isScreenshots = this.router.url.includes('screenshots');
  protected readonly help = this.isScreenshots ? screenshotsHelp : staffPagesHelp;
  /**
   * Name of the list in the stored document, used as the tab value, the row key and the key in the
   * record. The three have to agree.
   */
  private readonly field = this.isScreenshots ? 'appstoreScreenshots' : 'staffPages';
  /** Whoever goes to another location meanwhile stays with the pages of this one. */
  private readonly location = linkedSignal<string | null, string | null>({
    source: () => this.staff.activeLocationStaffDisplay() ?? null,
    // Keeps the first location that is not null. Read while the source goes from null to 'a' and
    // then to 'b', it gives null, 'a' and 'a', so edits begun for 'a' are not saved under 'b'.
    computation: (now, before) => before?.value ?? now,
  });

  protected readonly tabs: readonly EditorTab<Any>[] = [
    {
      value: this.field,
      label: '',
      rows: [
        {
          label: 'Links',
          key: this.field,
          control: 'list',
          of: menuEntries(
            this.isScreenshots
              ? {
                  actions: [
                    {
                      label: 'Take a screenshot',
                      icon: 'phone-portrait',
                      // Offered in the browser only, not in the native app.
                      when: () => !isNative(),
                      run: ({ route }) => this.toScreenshot(route),
                    },
                  ],
                }
              : {
                  // Replaces the note of menuEntries, which hides the route once there is a title.
                  // Here '/orders' shows as itself, and '/member?uid=uid' shows as 'user-detail'.
                  note: ({ route }) => isSpecialType(route) ?? route ?? null,
                  actions: [
                    {
                      label: 'Open the page',
                      icon: 'open-outline',
                      // A special route is left out, since it is meant to be opened from a member
                      // or from the dashboard.
                      when: ({ route }) => !!route && !isSpecialType(route),
                      // The assertion rests on the condition above, which requires a route.
                      run: ({ route }) => this.openLink(route!),
                    },
                  ],
                },
          ),
        },
      ],
    },
  ];
  protected readonly draft = draft<Record<string, MenuEntry[]>>({
    collection: this.isScreenshots ? 'theme' : 'staffDisplay',
    // A function, because the location may still be null when the page is built and arrive later.
    id: () => (this.isScreenshots ? 'theme' : this.location()),
    // Starts with an empty list under the chosen field, so the form finds its key in a new
    // document.
    fresh: () => ({ [this.field]: [] }),
    settings: true,
    elementIds: true,
    changeType: 'navigation',
  });
  /**
   * The casts are needed because the key of the record is known only at run time.
   */
  protected readonly form = form<Any>(this.draft.record as Any, rulesOf(this.tabs));
  /**
   * Also true when the stored document lacks the field altogether.
   */
  protected readonly isEmpty = computed(() => !this.draft.record()[this.field]?.length);

  /**
   * Ionic calls this each time the page is about to be shown, also on coming back to a page it
   * kept, when the constructor does not run again.
   */
  ionViewWillEnter() {
    // Clears the frame, so that this page is not itself shown with the space left for a
    // screenshot.
    this.theme.screenshotFrame.set(null);
  }

  /**
   * Asks for the device and then opens the page with that device's spacing in the query.
   */
  private async toScreenshot(route: string | null | undefined) {
    const { role } = await this.overlays.ask({
      header: 'Screenshots',
      message:
        'When manually taking screenshots you may need to emulate a status bar to leave space for a notch or camera hole when you frame the ' +
        'screenshots. Select the device and this will leave space at the top of the screen to make the image easy to frame',
      buttons: [{ text: 'Cancel', role: 'cancel' }, ...devices],
    });
    // Cancelling gives a role that no device has, so nothing is found and the page stays.
    const device = devices.find((device) => device.role === role);
    // Picks the joiner by whether a query is there already. For Android, '/shop' becomes
    // '/shop?screenshotSafeTopPx=30&forceMenu=true', while '/shop?a=1' continues with '&'.
    if (device && route) await this.router.navigateByUrl(`${route}${route.includes('?') ? '&' : '?'}${device.role}`);
  }
}
