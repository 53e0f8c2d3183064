/*
 * Edits the left menu, the right menu, the tab bar or the homepage rules on one page, chosen by
 * the mode in the address. All four views are built once with the component, each tying a draft, a
 * form and its rows together, and the view signal hands the template the current one. The drafts
 * belong to NavigationDrafts, which is provided in root, so edits survive leaving the page. Saving
 * passes through keepsControls first and markDone afterwards.
 */
import { Component, computed, inject } from '@angular/core';
import { type FieldTree, FormField, form } from '@angular/forms/signals';
import { Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { MenuController } from '@ionic/angular/menu-controller';
import type { AssetName } from '#domain/library/asset-types';
import { pageQuery } from '../../core/address';
import { StaffDisplayService } from '../../core/staff-display.service';
import { ThemeService } from '../../core/theme.service';
import { askBeforeLeaving } from '../../core/unsaved';
import { windowWidth } from '../../core/window-width';
import type { KeptDraft } from '../../kit/draft';
import type { Help } from '../../kit/editor-help.modal';
import { EditorPageComponent } from '../../kit/editor-page.component';
import { ElementListComponent } from '../../kit/element-list.component';
import { type Any, type EditorTab, type FieldRow, rulesOf } from '../../kit/field-rows';
import { RowDirective } from '../../kit/field-rows.component';
import { ListRowComponent } from '../../kit/list-row.component';
import { TabbarComponent } from '../../kit/page/tabbar.component';
import { UploadSettingComponent } from '../../kit/upload-setting.component';
import { DATABASE } from '../../platform/hosts';
import { WayToControls } from '../way-to-controls.service';
import { homepageHelp, menuHelps } from './help';
import { homepageRules } from './homepage-rule';
import { menuEntries } from './menu-entry';
import { type HomeSettings, NavigationDrafts } from './navigation-drafts';
import { subPages } from './sub-pages';
import { whyUnseen } from './unseen';

/** From this width on the menus stand beside the content. */
const wide = 990;

/**
 * What the template needs to show one mode. The helper view() supplies the technical half, and the
 * views field adds title, help and side.
 */
interface View {
  title: string;
  help: Help;
  /**
   * Also the value of the only tab.
   */
  field: string;
  /** What the library calls the list. */
  asset: AssetName;
  /** Which menu it is, if any. */
  side?: 'start' | 'end';
  /**
   * Any, because the four drafts hold records of different shapes and the template treats them
   * alike.
   */
  draft: KeptDraft<Any>;
  /**
   * Built over the record of the same draft, so that typing in the form changes the draft itself.
   */
  form: FieldTree<Any>;
  tabs: readonly EditorTab<Any>[];
}

/**
 * Has to run in an injection context, because form() without an injector of its own needs one. The
 * same tabs feed both the form rules and the page, which keeps validation and visible fields in
 * step.
 */
function view(field: string, asset: AssetName, draft: KeptDraft<Any>, rows: FieldRow<Any>[]) {
  const tabs: readonly EditorTab<Any>[] = [{ value: field, label: '', rows }];
  return { field, asset, draft, tabs, form: form(draft.record, rulesOf(tabs)) as FieldTree<Any> };
}

/**
 * Used for the right menu and the tab bar. The left menu has a list of its own in the template,
 * because its entries can hold sub-pages.
 */
const linkList = (key: string): FieldRow<Any> => ({ label: 'Links', key, control: 'list', of: menuEntries({ savedAtOnce: true }) });

/**
 * Calls homepageRules, which injects services, so this too must run while the component is being
 * built.
 */
function homeRows(): FieldRow<HomeSettings>[] {
  // True until the custom rules include both a signed-in and a signed-out one. With a single
  // 'authenticated' rule, 'unauthenticated' finds no match, so the defaults stay in view; add that
  // rule and the three default rows go.
  const needsDefaults = ({ homepages }: HomeSettings) =>
    !['authenticated', 'unauthenticated'].every((mode) => homepages.some((rule) => rule.mode === mode));
  return [
    { label: 'Custom', key: 'homepages', control: 'list', of: homepageRules() },
    { label: 'Defaults', control: 'heading', when: needsDefaults },
    { label: 'Signed in', key: 'homepage', control: 'link', placeholder: '/route', required: true, when: needsDefaults },
    { label: 'Not signed in', control: 'reading', text: () => '/sign', when: needsDefaults },
  ];
}

/** Both menus, the tab bar, and where people land: the address says which. */
@Component({
  selector: 'kalmora-pages',
  imports: [
    EditorPageComponent,
    ElementListComponent,
    FormField,
    IonButton,
    IonIcon,
    ListRowComponent,
    RowDirective,
    TabbarComponent,
    UploadSettingComponent,
  ],
  template: `
    @let its = view();
    <app-editor-page
      #page
      listRoute="/controls/navigation"
      [heading]="its.title"
      [draft]="its.draft"
      [form]="its.form"
      [help]="its.help"
      [texts]="{ added: 'Saved', saved: 'Saved' }"
      [tabs]="its.tabs"
      [discardable]="true"
      [beforeSave]="keepsControls"
      [afterSave]="markDone"
    >
      <ng-template appRow="pages" let-field>
        <app-element-list label="Links" [of]="leftMenu.entries" [formField]="field" (edited)="page.save()">
          <ng-template #below let-entry>
            @if (leftMenu.isOpen(entry)) {
              <app-element-list
                class="sub-pages"
                label="Sub-pages"
                [of]="leftMenu.pages"
                [value]="entry.dropdownPages ?? []"
                (valueChange)="leftMenu.setPages(entry, $any($event))"
              />
            }
          </ng-template>
        </app-element-list>
      </ng-template>
      @if (unseen(); as reason) {
        <div class="list">
          <app-list-row opens icon="eye-off" [heading]="reason.heading" [line]="reason.remedy" (press)="router.navigateByUrl(reason.at)" />
        </div>
      }
      @if (its.side && canOpen(its.side)) {
        <ion-button fill="outline" size="small" (click)="menus.toggle(its.side)">
          <ion-icon slot="start" name="eye-outline" aria-hidden="true" />Try the menu
        </ion-button>
      }
      <app-upload-setting [type]="its.asset" />
      @if (mode() === 'tabs') {
        <app-tabbar ngProjectAs="ion-footer" />
      }
    </app-editor-page>
  `,
  styles: `
    .sub-pages {
      display: block;
      margin-inline-start: var(--space-24);
      border-inline-start: 2px solid var(--ion-border-color);
    }
  `,
})
export class KalmoraPagesPage {
  private readonly database = inject(DATABASE);
  private readonly drafts = inject(NavigationDrafts);
  private readonly staff = inject(StaffDisplayService);
  private readonly theme = inject(ThemeService);
  private readonly controls = inject(WayToControls);
  protected readonly menus = inject(MenuController);
  protected readonly router = inject(Router);

  /**
   * Works on the record of the features draft itself, so changes to sub-pages count as changes of
   * that draft.
   */
  protected readonly leftMenu = subPages(this.drafts.features.record);
  /**
   * The keys are the values that mode accepts in the address. Since the initialiser reads
   * this.drafts, it must stay below the injected fields.
   */
  private readonly views: Record<string, View> = {
    features: {
      ...view('pages', 'features_menu', this.drafts.features, [{ label: 'Links', key: 'pages', control: 'own' }]),
      title: 'LH menu',
      help: menuHelps.features,
      side: 'start',
    },
    utilities: {
      ...view('utilities', 'utilities_menu', this.drafts.utilities, [linkList('utilities')]),
      title: 'RH menu',
      help: menuHelps.utilities,
      side: 'end',
    },
    tabs: {
      ...view('tabs', 'tabs', this.drafts.tabs, [linkList('tabs')]),
      title: 'Tabbar',
      help: menuHelps.tabs,
    },
    homepages: {
      ...view('homepages', 'homepages', this.drafts.homepages, homeRows()),
      title: 'Homepage',
      help: homepageHelp,
    },
  };

  /**
   * Read through a signal, so that a change of mode in the address switches the view without
   * building the page again.
   */
  private readonly query = pageQuery();
  protected readonly mode = computed(() => {
    const mode = this.query.get('mode');
    // Object.hasOwn keeps inherited names out: ?mode=toString gives 'features', as do an unknown
    // mode and a missing one.
    return mode && Object.hasOwn(this.views, mode) ? mode : 'features';
  });
  /**
   * The assertion holds because mode yields either a key of views or 'features', which is one.
   */
  protected readonly view = computed(() => this.views[this.mode()]!);

  constructor() {
    // Looked up at each call and not once, so that the question concerns the draft of the mode now
    // on show.
    const its = () => this.view().draft.unsaved;
    askBeforeLeaving({
      changed: () => its().changed(),
      isUnderWay: () => its().isUnderWay!(),
      save: () => its().save!(),
      otherwise: 'Until you save it, only you see what you have changed.',
    });
  }

  /** Whether the menu is there, and not in sight anyway. */
  protected canOpen(side: 'start' | 'end') {
    // Each side has its own switch in the theme: the start menu goes by featuresDisabled, the end
    // menu by utilitiesDisabled.
    const disabled = side === 'start' ? this.theme.featuresDisabled() : this.theme.utilitiesDisabled();
    // At 989 pixels an enabled menu can be opened; at 990 it can be only if the split view is
    // disabled.
    return !disabled && (windowWidth() < wide || this.theme.splitDisabled());
  }

  /**
   * Homepage rules are no menu, so there is nothing to explain. The tab bar has no side and passes
   * undefined.
   */
  protected readonly unseen = computed(() => (this.mode() === 'homepages' ? null : whyUnseen(this.theme, this.view().side)));

  /**
   * An arrow function in a field, because the template passes it on uncalled and `this` must stay
   * bound. It reads the record at the time of saving, so the check sees the latest edits.
   */
  protected readonly keepsControls = () => this.controls.confirm({ theme: this.view().draft.record() });

  /** The list of what is still to be set up has one thing less. */
  protected readonly markDone = () => {
    const location = this.staff.activeLocationStaffDisplay();
    // Nothing is written for homepage rules, without an active location, or when setupFeatures is
    // already falsy, so later saves cause no further writes.
    if (this.mode() === 'homepages' || !location || !this.staff.staffDisplay()?.['setupFeatures']) return;
    // Runs after the save and is not awaited: if it fails, the error is logged and the saved menu
    // stays saved.
    this.database.doc(`staffDisplay/${location}`).update({ setupFeatures: false }).catch(console.error);
  };
}
