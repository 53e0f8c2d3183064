/*
 * Lists the options of a select in a window, narrows them by a typed search or a pressed filter,
 * and gathers the choice in `chosen`, apart from the field. Narrowing only touches what is listed:
 * `found` feeds the list, while `save` goes by all the options. The field is not answered from
 * here, so whoever opened the window has to take the data it closes with.
 */
import { Component, computed, inject, input, linkedSignal, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonChip } from '@ionic/angular/ion-chip';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonSearchbar } from '@ionic/angular/ion-searchbar';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { type FieldOption, pressed } from '#domain/forms/fields';
import type { FormField } from '#domain/forms/form';
import { asTitle } from '#domain/users';
import { ChoiceListComponent, listOf } from '../../kit/choice-list.component';
import { ModalHeaderComponent } from '../../kit/modal-header.component';
import { PressedDirective } from '../../kit/pressed.directive';
import { Overlays } from '../../platform/overlays/overlays.service';

/** The options of a select, with a search and filters where there are many. Closes with the answer under the role "save". */
@Component({
  selector: 'app-modal-select',
  imports: [ChoiceListComponent, IonButton, IonChip, IonContent, IonIcon, IonSearchbar, IonToolbar, ModalHeaderComponent, PressedDirective],
  template: `
    <app-modal-header [heading]="asTitle(item().name)">
      <ion-button end aria-label="Save" (click)="save()"><ion-icon slot="icon-only" name="save" aria-hidden="true" /></ion-button>
      @if (search()) {
        <ion-toolbar>
          <ion-searchbar
            aria-label="Search"
            placeholder="Search"
            [value]="searchTerm()"
            (ionInput)="searchTerm.set($event.detail.value ?? '')"
          />
        </ion-toolbar>
      }
      @if (filtersArray().length > 1) {
        <ion-toolbar>
          <div class="filters">
            @for (filter of filtersArray(); track filter) {
              @let on = filter === filterApplied();
              <ion-chip [appPressed]="on" (click)="filterApplied.set(on ? '' : filter)">{{ filter }}</ion-chip>
            }
          </div>
        </ion-toolbar>
      }
    </app-modal-header>
    <ion-content>
      <div class="page">
        <app-choice-list
          class="list"
          [heading]="item().name ?? ''"
          [choices]="found()"
          [several]="several()"
          [chosen]="chosen()"
          (choose)="choose($event.value)"
        />
      </div>
    </ion-content>
  `,
  styles: `
    .filters {
      display: flex;
      overflow-x: auto;
      padding-inline: var(--space-12);
    }
    ion-chip {
      flex: none;
    }
  `,
})
export class ModalSelectComponent {
  private readonly overlays = inject(Overlays);
  protected readonly asTitle = asTitle;

  readonly item = input.required<FormField>();
  readonly options = input.required<readonly FieldOption[]>();
  readonly search = input(false);
  /** Words by which the options can be filtered, with commas between them. */
  readonly filters = input('');

  protected readonly searchTerm = signal('');
  protected readonly filterApplied = signal('');
  /**
   * Empty parts are dropped: "Red,,Blue" gives two filters, and an empty setting gives none. The
   * template shows the filters only from two upwards, as a single one leaves nothing to choose
   * between.
   */
  protected readonly filtersArray = computed(() => this.filters().split(',').filter(Boolean));
  protected readonly several = computed(() => this.item().type === 'checkbox_select');
  /**
   * Starts at the field's value and is then changed by `choose`. If another `item` comes in, it
   * starts over from that one's value.
   */
  protected readonly chosen = linkedSignal(() => this.item().value);
  protected readonly found = computed(() => {
    // A typed search takes the place of the filter and is not combined with it: with "tea" typed
    // and the filter "Cold" on, only "tea" is looked for. Without either this is '', which every
    // label includes, so all options are listed.
    const wanted = (this.searchTerm() || this.filterApplied()).trim().toLowerCase();
    const fitting = this.options().filter(({ label }) => label.toLowerCase().includes(wanted));
    return fitting.map(({ id, label }) => ({ value: id, label: asTitle(label) }));
  });

  protected choose(id: unknown) {
    // `pressed` works from a field and its value, so it gets a copy of the item that holds the
    // choice made so far. With the item itself, each press would start from the stored answer
    // again and lose the presses before it.
    this.chosen.set(pressed({ ...this.item(), value: this.chosen() }, String(id)));
  }

  /** In the order of the options, also of those that a search hides. */
  protected save() {
    const chosen = listOf(this.chosen());
    // With the options a, b and c, pressing c and then a still gives a, c. An id that is not among
    // the options is dropped on the way.
    const several = () => this.options().flatMap(({ id }) => (chosen.includes(id) ? id : []));
    // A single choice is handed over as it is, without being checked against the options.
    return this.overlays.closeModal(this.several() ? several() : this.chosen(), 'save');
  }
}
