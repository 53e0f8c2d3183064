/*
 * Lists the theme's variables by group and search, and opens the modal for the one that is
 * pressed. What comes back is first put into the theme service, as a redefinition or a picture,
 * and then saved, so after a failed save the buttons at the top can still act on it. A variable
 * has to be confirmed before it is put there, while a picture goes in without that question. After
 * a successful save the setup mark of the staff display is cleared if it is still on.
 */
import { Component, computed, inject, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonChip } from '@ionic/angular/ion-chip';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonSearchbar } from '@ionic/angular/ion-searchbar';
import { withVariable } from '#domain/quick-themes';
import type { ThemeImages, ThemeVariables } from '#domain/theme';
import { asTitle } from '#domain/users';
import { pageQuery } from '../../core/address';
import { StaffDisplayService } from '../../core/staff-display.service';
import { lookSaver } from '../../core/look-saver';
import { ThemeService } from '../../core/theme.service';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import type { Help } from '../../kit/editor-help.modal';
import { EmptyComponent } from '../../kit/empty.component';
import { ListRowComponent } from '../../kit/list-row.component';
import { PressedDirective } from '../../kit/pressed.directive';
import { StaffPageComponent } from '../../kit/staff-page.component';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';
import { WayToControls } from '../way-to-controls.service';
import { type AppliedVariable, ThemeVariableCrud } from './theme-variable-crud.modal';
import { type ThemeVariableEntry, type VariableType, foundVariables, iconOf, themeVariables } from './theme-variables';

const help: Help = { heading: 'Theme', paragraphs: [], lessons: 'theme' };

/** The app's look, one variable at a time. Whatever is applied here is saved, and on every open screen. */
@Component({
  selector: 'theme-variables-manager',
  host: { class: 'grid' },
  imports: [EmptyComponent, IonButton, IonChip, IonIcon, IonSearchbar, ListRowComponent, StaffPageComponent, PressedDirective],
  template: `
    <app-staff-page heading="Theme" backTo="/controls/theme" changes="theme/theme" [help]="help">
      <ng-container actions>
        @if (theme.changed('images')) {
          <ion-button aria-label="Discard images" title="Discard images" (click)="theme.discardImageChanges()">
            <ion-icon slot="icon-only" name="trash" aria-hidden="true" />
          </ion-button>
          <ion-button aria-label="Save images" title="Save images" (click)="feedback.saved(saveImageChanges())">
            <ion-icon slot="icon-only" name="save" aria-hidden="true" />
          </ion-button>
        }
        @if (theme.changed('theme')) {
          <ion-button aria-label="Discard theme" title="Discard theme" (click)="theme.discardThemeChanges()">
            <ion-icon slot="icon-only" name="trash" aria-hidden="true" />
          </ion-button>
          <ion-button aria-label="Save theme" title="Save theme" (click)="feedback.saved(saveThemeChanges())">
            <ion-icon slot="icon-only" name="save" aria-hidden="true" />
          </ion-button>
        }
      </ng-container>
      @if (themesegment() === 'detail') {
        <ion-searchbar aria-label="Search" (ionInput)="filterThemeKeys($event)" />
        <div class="chips" role="group" aria-label="Groups">
          @for (group of ['', ...getUniqueGroups()]; track group) {
            <ion-chip [appPressed]="group === selectedGroup()" (click)="selectGroup(group)">
              {{ group === 'signin' ? 'Sign-in' : asTitle(group || 'all') }}
            </ion-chip>
          }
        </div>
        <div class="cards">
          @for (row of returnThemeVariables(); track row.variable) {
            @let saved = savedValue(row);
            <div class="list">
              <app-list-row
                opens
                [icon]="returnIconForThemeVariable(saved, row.variable, row)"
                [heading]="row.name"
                (press)="launchVariablePicker(row.type, row.variable, row, row.description)"
              >
                @if (row.type === 'Image' && saved) {
                  <img [src]="saved" alt="" />
                } @else {
                  <p>
                    @if (row.type === 'Color' && saved) {
                      <span class="swatch" [style.background]="saved"></span>
                    }
                    {{ saved || 'None' }}
                  </p>
                }
              </app-list-row>
            </div>
          } @empty {
            <app-empty icon="search-outline" heading="Nothing found" />
          }
        </div>
      }
    </app-staff-page>
  `,
  styles: `
    ion-searchbar {
      padding-inline: 0;
    }
    .chips {
      display: flex;
      flex-wrap: wrap;
      gap: var(--space-4);
    }
    ion-chip {
      min-height: 44px;
      margin: 0;
    }
    .cards {
      display: grid;
      grid-template-columns: repeat(auto-fill, minmax(min(100%, 300px), 1fr));
      gap: var(--space-12);
      margin-top: var(--space-12);
    }
    .cards .list {
      margin: 0;
    }
    app-empty {
      grid-column: 1 / -1;
    }
    img {
      max-width: 120px;
      height: 40px;
      object-fit: contain;
      object-position: left;
    }
    .swatch {
      display: inline-block;
      width: 14px;
      height: 14px;
      border: 1px solid var(--ion-border-color);
      border-radius: 50%;
      vertical-align: -2px;
    }
  `,
})
export class ThemeVariablesManager {
  private readonly controls = inject(WayToControls);
  private readonly database = inject(DATABASE);
  private readonly display = inject(StaffDisplayService);
  private readonly overlays = inject(Overlays);
  /**
   * Like pageQuery below, called as a field initialiser, where Angular's injection context is
   * open.
   */
  private readonly save = lookSaver();
  protected readonly feedback = inject(UiFeedbackService);
  protected readonly theme = inject(ThemeService);
  protected readonly help = help;
  protected readonly asTitle = asTitle;

  private readonly parameters = pageQuery();
  /**
   * A missing or empty mode counts as detail. With another mode the template leaves out the
   * search, the chips and the list.
   */
  protected readonly themesegment = computed(() => this.parameters.get('mode') || 'detail');
  /**
   * An empty string stands for all groups: the template puts it in front of the others and labels
   * it so.
   */
  protected readonly selectedGroup = signal('');
  protected readonly searchTerm = signal('');

  protected readonly returnThemeVariables = computed(() => foundVariables(this.searchTerm(), this.selectedGroup()));
  /**
   * A Set keeps the order of first appearance, so the chips follow themeVariables: brand, menu,
   * brand gives brand, menu.
   */
  protected readonly getUniqueGroups = () => [...new Set(themeVariables.map(({ groupId }) => groupId))];
  protected readonly returnIconForThemeVariable = iconOf;

  /**
   * Variables are read from the defaults alone, so a redefinition shows in its row only once the
   * defaults hold it. A picture shows as soon as it is set.
   */
  protected savedValue({ type, variable }: ThemeVariableEntry) {
    return type === 'Image' ? this.theme.images()[variable as keyof ThemeImages] : this.theme.defaults()[variable as keyof ThemeVariables];
  }

  protected selectGroup(group: string) {
    this.selectedGroup.set(group);
  }

  protected filterThemeKeys({ detail }: CustomEvent<{ value?: string | null }>) {
    // A cleared field may give null or undefined, which becomes an empty term. The term is kept in
    // lower case.
    this.searchTerm.set((detail.value ?? '').toLowerCase());
  }

  protected async launchVariablePicker(type: VariableType, name: string, variable: ThemeVariableEntry, description: string) {
    const { data, role } = await this.overlays.openModal<ThemeVariableCrud, AppliedVariable>(
      ThemeVariableCrud,
      { type, name, variable, description },
      { cssClass: 'tall' },
    );
    // Closing in another way than apply ends here with nothing changed. The test is on data and
    // not on data.value, since null is a valid value, for instance for a deleted picture.
    if (role !== 'apply' || !data) return;
    // A new object is needed here, as a signal does not notify its readers when it gets the same
    // reference back.
    if (type === 'Image') this.theme.images.update((images) => ({ ...images, [name]: data.value }));
    else {
      const before: ThemeVariables = { ...this.theme.defaults(), ...this.theme.redefinedVariables() };
      const theme = withVariable(before, name, data.value);
      // Asked while nothing has been written yet, so a refusal needs no undoing.
      if (!(await this.controls.confirm({ theme: { theme } }))) return;
      // Compares each key of the result and not just name, so other keys that withVariable altered
      // are kept too. From a: 1, b: 2 to a: 1, b: 3 only b goes into the redefinitions, and
      // unchanged defaults stay out of them.
      const changes = Object.entries(theme).filter(([key, value]) => value !== before[key as keyof ThemeVariables]);
      // Earlier redefinitions stay, and for the same key the new one wins.
      this.theme.redefinedVariables.update((variables) => ({ ...variables, ...Object.fromEntries(changes) }));
    }
    await this.saveAllThemeChanges();
  }

  private async saveAllThemeChanges() {
    // Both saves are started even if just one kind was changed. One failure is enough to reject
    // the pair, so the toast does not depend on one of them alone.
    const saves = Promise.all([this.saveThemeChanges(), this.saveImageChanges()]);
    if (await this.feedback.saved(saves)) await this.feedback.presentToast('Saved', 1000);
  }

  /** What fails stays on this screen, and the buttons above try it again or drop it. */
  protected async saveThemeChanges() {
    // A rejection here goes on to the caller and skips the mark, so a failed save does not count
    // as a finished step.
    await this.save.variables();
    await this.checkSetupMarkDone();
  }

  protected async saveImageChanges() {
    await this.save.pictures();
    await this.checkSetupMarkDone();
  }

  /** Who has changed the look has done this step of setting the app up. */
  private async checkSetupMarkDone() {
    // Without a staff display, or once the mark is off, nothing is written, which spares a write
    // at each later save.
    if (!this.display.staffDisplay()?.['setupTheme']) return;
    await this.database.doc(`staffDisplay/${this.display.activeLocationStaffDisplay()}`).update({ setupTheme: false });
  }
}
