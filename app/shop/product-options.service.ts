/*
 * Loads the product options once for the whole app and derives from them the categories, the
 * groups and a nested list of group, category and options. The derived lists are computed from the
 * live one, so they follow each change to it.
 */
import { Injectable, computed, inject, signal } from '@angular/core';
import { type ProductOptionRecord, productOptionsPath } from '#domain/products';
import { live } from '../core/live';
import { DATABASE } from '../platform/hosts';

export interface OptionCategoryEntry {
  category: string;
  options: readonly ProductOptionRecord[];
}

interface OptionGroupEntry {
  group: string;
  categories: readonly OptionCategoryEntry[];
}

/**
 * A Set keeps the order of first appearance: b, a, b becomes b, a.
 */
const distinct = <T>(values: readonly T[]) => [...new Set(values)];

/** All that can be chosen with products, each of which names what it offers. */
@Injectable({ providedIn: 'root' })
export class ProductOptionsService {
  private readonly database = inject(DATABASE);

  readonly productOptions = live(() => this.database.collection<ProductOptionRecord>(productOptionsPath), []);
  readonly loadingOptions = this.productOptions.loading;
  readonly allCategories = computed(() => distinct(this.productOptions().map(({ category }) => category)));
  readonly allCategoryGroups = computed(() => distinct(this.productOptions().map(({ categoryGroup }) => categoryGroup)));
  readonly sortedGroupArray = computed(() =>
    this.allCategoryGroups().map((group): OptionGroupEntry => {
      const its = this.productOptions().filter(({ categoryGroup }) => categoryGroup === group);
      // Taken from this group's options alone. If "size" occurs in two groups, it is listed under
      // both, each time with only the options of that group.
      const categories = distinct(its.map(({ category }) => category));
      return {
        group,
        categories: categories.map((name) => ({ category: name, options: its.filter(({ category }) => category === name) })),
      };
    }),
  );

  /** The one that was made last. Whoever has sent staff to make it takes it from here. */
  readonly added = signal<string | null>(null);

  /**
   * Gives null for an id that the list doesn't hold at the moment of the call.
   */
  returnOptionFromId(id: string): ProductOptionRecord | null {
    return this.productOptions().find((option) => option.id === id) ?? null;
  }
}
