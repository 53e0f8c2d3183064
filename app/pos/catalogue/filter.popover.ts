/*
 * Offers the collections of a kind and the locations as two lists of choices, and writes what is
 * pressed straight into the signals that Catalogue filters by. Nothing is returned to the opener:
 * the lists follow those signals by themselves. The collection belongs to one kind and the
 * location to all, and while a collection is chosen Catalogue ignores the location.
 */
import { Component, computed, inject, input } from '@angular/core';
import { asTitle } from '#domain/users';
import { LocationService } from '../../core/location.service';
import { ChoiceListComponent } from '../../kit/choice-list.component';
import type { Choice } from '../../kit/field-rows';
import { Overlays } from '../../platform/overlays/overlays.service';
import type { Catalogue, CatalogueKind } from './catalogue';

/** Narrows the list of a kind to a collection, or all lists to a location. */
@Component({
  selector: 'app-pos-filter',
  imports: [ChoiceListComponent],
  template: `
    <h2>Filter</h2>
    @for (part of parts(); track part.heading) {
      <h3>{{ part.heading }}</h3>
      <app-choice-list [heading]="part.heading" [choices]="part.choices" [chosen]="part.chosen()" (choose)="choose(part, $event)" />
    }
  `,
  styles: `
    :host {
      display: block;
      max-height: 70vh;
      overflow-y: auto;
    }
    h2,
    h3 {
      margin: 0;
      padding: var(--space-12) var(--space-16) 0;
    }
    h3 {
      color: var(--muted);
      font-size: var(--text-14);
    }
  `,
})
export class FilterPopover {
  private readonly overlays = inject(Overlays);
  private readonly locations = inject(LocationService).locations;

  readonly kind = input.required<CatalogueKind>();
  /**
   * Handed in and imported only as a type, so it can't be injected here. Catalogue isn't provided
   * in root either.
   */
  readonly catalogue = input.required<Catalogue>();

  /**
   * Each part carries the writable signal itself, so choose() can set it without knowing which
   * part it has.
   */
  protected readonly parts = computed(() => {
    const { collections, collection } = this.kind();
    const choicesOf = (records: readonly { id?: string; name?: string | null }[]): Choice[] => {
      const choices = records.map(({ id, name }) => ({ value: id, label: asTitle(name) || 'unnamed' }));
      return choices.length ? [{ value: null, label: 'All' }, ...choices] : [];
    };
    // "All" is added only where there are records, so a part without any has no choices. Location
    // is then left out, while Collection keeps its heading.
    return [
      { heading: 'Collection', choices: choicesOf(collections()), chosen: collection },
      { heading: 'Location', choices: choicesOf(this.locations()), chosen: this.catalogue().selectedFilterLocation },
    ].filter(({ heading, choices }) => heading === 'Collection' || choices.length);
  });

  /** What is chosen already is let go. */
  protected async choose({ chosen }: ReturnType<typeof this.parts>[number], { value }: Choice) {
    // "All" has the value null, so pressing it clears the filter as well. With "a" chosen, "b"
    // gives "b", and "a" again gives null.
    chosen.set(chosen() === value ? null : (value as string));
    await this.overlays.closePopover();
  }
}
