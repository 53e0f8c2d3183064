/*
 * Adds one entry for the edited item to a list in the database: a menu or tab list of the theme,
 * or the elements of a page's section. The choices build on each other: the place decides whether
 * a page is asked for, the page loads its sections, and the section makes the button usable.
 * `type`, `feature` and `route` come from the opener and are joined in `edited`, from which the
 * title and both sorts of entry are made. `add()` picks the target, `append()` writes it, and then
 * the modal closes.
 */
import { Component, computed, inject, input, signal } from '@angular/core';
import { Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonList } from '@ionic/angular/ion-list';
import { IonToggle } from '@ionic/angular/ion-toggle';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import type { Data } from '#domain/documents';
import { menuEntryFor, pageElementFor, titleOf } from '#domain/navigation-helper';
import { live } from '../core/live';
import { Overlays } from '../platform/overlays/overlays.service';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { DATABASE } from '../platform/hosts';
import { ChoiceFieldComponent } from './choice-field.component';
import { ModalHeaderComponent } from './modal-header.component';

type Stored = Data & { id: string };

/**
 * The first three values are also the names of the lists in `theme/theme` that `add()` writes to,
 * so they can't be renamed freely. "page-element" is no list: `onPage` compares with it.
 */
const places = [
  { value: 'pages', label: 'Left hand sidemenu link' },
  { value: 'utilities', label: 'Right hand sidemenu link' },
  { value: 'tabs', label: 'Tabbar' },
  { value: 'page-element', label: 'Page element' },
];

/** Puts what staff are editing where members find it: into a menu, the tab bar or a section of a page. */
@Component({
  selector: 'app-navigation-helper',
  imports: [ChoiceFieldComponent, IonButton, IonContent, IonFooter, IonIcon, IonItem, IonList, IonToggle, IonToolbar, ModalHeaderComponent],
  template: `
    <app-modal-header heading="Navigation helper" badge="Beta" />
    <ion-content>
      <div class="page">
        <p>
          Add <strong>{{ title() }}</strong> {{ type() }} to navigation
        </p>
        <ion-list>
          <app-choice-field label="Where" [choices]="places" [(value)]="place" />
          @if (onPage()) {
            <app-choice-field label="Page" [choices]="pageChoices()" [value]="pageId()" (valueChange)="choosePage($event)" />
            @if (pageId()) {
              <app-choice-field label="Section" [choices]="sectionChoices()" [(value)]="sectionId" />
            }
            @if (section()) {
              <ion-item lines="none">
                <ion-toggle [checked]="opensSection()" (ionChange)="opensSection.set($event.detail.checked)">
                  <div class="ion-text-wrap">Open the section once it is added</div>
                </ion-toggle>
              </ion-item>
            }
          }
        </ion-list>
      </div>
    </ion-content>
    <ion-footer>
      <ion-toolbar>
        <ion-button expand="block" class="foot" [disabled]="adding() || (onPage() && !section())" (click)="add()">
          <ion-icon slot="start" name="add-circle" aria-hidden="true" />Add
        </ion-button>
      </ion-toolbar>
    </ion-footer>
  `,
})
export class NavigationHelperComponent {
  readonly type = input('');
  readonly feature = input<Data | null>(null);
  readonly route = input('');

  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly router = inject(Router);
  protected readonly overlays = inject(Overlays);

  protected readonly places = places;
  protected readonly place = signal<unknown>('pages');
  protected readonly pageId = signal<unknown>(null);
  protected readonly sectionId = signal<unknown>(null);
  protected readonly opensSection = signal(false);
  protected readonly adding = signal(false);

  protected readonly onPage = computed(() => this.place() === 'page-element');
  private readonly pages = live(() => this.database.collection<Stored>('contentContainers').where('displayProperty', '==', 'stack'), []);
  /**
   * Depends on `pageId`, so another page brings another query. Before a page is chosen there is no
   * query, and the list is empty.
   */
  private readonly sections = live(
    () => (this.pageId() ? this.database.collection<Stored>('content').where('topicId', '==', this.pageId()).orderBy('index') : null),
    [],
  );
  /**
   * Looked up in the loaded sections rather than trusted from the id. An id that isn't among them
   * gives undefined, which keeps the button disabled.
   */
  protected readonly section = computed(() => this.sections().find(({ id }) => id === this.sectionId()));
  protected readonly pageChoices = computed(() => this.pages().map(({ id, title }) => ({ value: id, label: title ?? 'unnamed' })));
  /**
   * `place` is the position in the list here, not the signal of that name. The third section,
   * without heading or elements, reads: Section #3 "" - 0 elements.
   */
  protected readonly sectionChoices = computed(() =>
    this.sections().map(({ id, heading, ctas }, place) => ({
      value: id,
      label: `Section #${place + 1} "${heading ?? ''}" - ${ctas?.length ?? 0} elements.`,
    })),
  );

  private readonly edited = computed(() => ({ type: this.type(), feature: this.feature(), route: this.route() }));
  protected readonly title = computed(() => titleOf(this.edited()));

  protected choosePage(id: unknown): void {
    // The section belongs to the page chosen before, so it has to go along with it. Otherwise its
    // id would outlive the page it was chosen on.
    this.pageId.set(id);
    this.sectionId.set(null);
  }

  protected async add(): Promise<void> {
    // Held from the start, so that writing and opening concern the same section. `sectionId`
    // survives a change of place, hence the question about `onPage` first: a section chosen
    // earlier must not win over a menu.
    const section = this.onPage() ? this.section() : undefined;
    // Stays true after success, so that a second tap can't add the entry twice while the toast
    // shows and the modal closes.
    this.adding.set(true);
    try {
      // The other branch relies on the disabled button: with "page-element" and no section, that
      // word would be taken for the name of a list in the theme.
      if (section) await this.append(`content/${section.id}`, 'ctas', pageElementFor(this.edited()));
      else await this.append('theme/theme', this.place() as string, menuEntryFor(this.edited()));
    } catch (error) {
      // The modal stays open with its choices, and the button works again for another try.
      this.adding.set(false);
      return this.feedback.presentAlert('Not added', null, (error as Error).message);
    }
    await this.feedback.presentToast('Added', 1000);
    await this.overlays.closeModal();
    // Comes after closing, and only for an entry that went into a section. The switch has no
    // effect on menus and tabs.
    if (section && this.opensSection()) await this.router.navigateByUrl(`/contentManager/${section.id}`);
  }
  /** To the list as it is stored by then: others may add something meanwhile. */
  private append(path: string, list: string, entry: object): Promise<void> {
    return this.database.transaction(async (transaction) => {
      const stored = await transaction.get(path);
      // The entry goes last: a section with two elements has three afterwards. A list that isn't
      // there yet starts out empty. Nothing looks for duplicates, so adding the same item again
      // gives a second entry.
      transaction.update(path, { [list]: [...(stored?.[list] ?? []), entry] });
    });
  }
}
