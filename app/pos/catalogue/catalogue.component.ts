/*
 * Shows the records of one kind as cards, or, once one is opened, that record alone with the panel
 * that belongs to its kind. Pressing a card puts a copy of the record into the kind's opened
 * signal, and the template swaps the cards for the panel. The panel gets no inputs: it reads the
 * same signal from Catalogue, and sets it to null when it has added something, which brings the
 * cards back. An opened record is rendered whatever shown says, since shown only governs the
 * cards.
 */
import { NgComponentOutlet } from '@angular/common';
import { Component, type Type, computed, inject, input } from '@angular/core';
import { Router } from '@angular/router';
import { IonIcon } from '@ionic/angular/ion-icon';
import type { Data } from '#domain/documents';
import { asTitle } from '#domain/users';
import { EmptyComponent } from '../../kit/empty.component';
import { ListRowComponent } from '../../kit/list-row.component';
import { BookablePanelComponent } from './bookable-panel.component';
import { Catalogue, type CatalogueKind, type CatalogueMode } from './catalogue';
import { FormPanelComponent } from './form-panel.component';
import { ProductPanelComponent } from './product-panel.component';
import { SubscribablePanelComponent } from './subscribable-panel.component';

/**
 * Typed as a Record over CatalogueMode, so a new mode doesn't compile until it has a panel here.
 */
const panels: Record<CatalogueMode, Type<unknown>> = {
  store: ProductPanelComponent,
  booking: BookablePanelComponent,
  subscription: SubscribablePanelComponent,
  form: FormPanelComponent,
};

/** Everything of one kind that staff can sell. What is pressed opens, alone, with all that has to be known of it. */
@Component({
  selector: 'app-pos-catalogue',
  imports: [EmptyComponent, IonIcon, ListRowComponent, NgComponentOutlet],
  template: `
    @if (kind().opened(); as record) {
      <div class="list">
        <app-list-row
          opens
          [detail]="false"
          [heading]="asTitle(nameOf(record))"
          [image]="kind().image?.(record)"
          [note]="kind().price?.(record)"
          (press)="close()"
        >
          <ion-icon slot="end" name="close" aria-label="Close" />
        </app-list-row>
        <ng-container *ngComponentOutlet="panel()" />
      </div>
    } @else if (shown()) {
      <div class="cards">
        @for (record of kind().listed(); track record['id']) {
          <div class="list">
            <app-list-row
              opens
              [detail]="kind().mode === 'booking'"
              [heading]="asTitle(nameOf(record))"
              [image]="kind().image?.(record)"
              [note]="kind().price?.(record)"
              (press)="open(record)"
            />
          </div>
        }
      </div>
      @if (!kind().listed().length) {
        <app-empty
          [of]="kind().records"
          [icon]="kind().icon + '-outline'"
          [heading]="none()"
          [line]="narrowed() ? 'There are others, which the filter leaves out.' : 'They appear here once you have made some.'"
          [button]="narrowed() ? undefined : kind().feature.plural"
          (press)="router.navigateByUrl(kind().feature.listRoute)"
        />
      }
    }
  `,
  styles: `
    .cards {
      display: grid;
      grid-template-columns: repeat(auto-fill, minmax(min(100%, 300px), 1fr));
      gap: var(--space-12);
      margin: var(--space-12) 0;
    }
    .cards > .list {
      margin: 0;
    }
    ion-icon {
      margin-inline-start: var(--space-8);
    }
    .cards app-list-row {
      height: 100%;
    }
  `,
})
export class CatalogueComponent {
  protected readonly asTitle = asTitle;
  private readonly catalogue = inject(Catalogue);
  protected readonly router = inject(Router);

  readonly kind = input.required<CatalogueKind>();
  /** What was opened and filled in stays while staff look elsewhere. */
  readonly shown = input.required<boolean>();

  /**
   * Follows the mode of the kind, so the outlet creates another component when the mode changes.
   */
  protected readonly panel = computed(() => panels[this.kind().mode]);
  protected readonly none = computed(() => `No ${this.kind().feature.plural.toLowerCase()}`);
  /**
   * Tells an empty list caused by the filter from one with nothing in it. With 8 records and 0
   * listed the filter is to blame; with 0 and 0 it isn't, and the button to the kind's own list is
   * offered.
   */
  protected readonly narrowed = computed(() => this.kind().records().length > this.kind().listed().length);
  /**
   * Which property holds the name depends on the collection, so it is looked up in the feature. An
   * empty or missing name becomes "unnamed".
   */
  protected readonly nameOf = (record: Data): string => record[this.kind().feature.items.name] || 'unnamed';

  /**
   * Chosen dates are kept in Catalogue and close() leaves them there, so they are emptied before
   * another record opens. The panels change what they are given, such as the active flag of a
   * product's options, and the deep copy keeps that out of the list. Records must be plain data,
   * as structuredClone throws on functions.
   */
  protected open(record: Data) {
    this.catalogue.selectedBookableItems.set([]);
    this.kind().opened.set(structuredClone(record));
  }

  /**
   * Removes the panel from the page. Its destruction takes it out of those that Catalogue holds
   * and drops a discount code chosen in it.
   */
  protected close() {
    this.kind().opened.set(null);
  }
}
