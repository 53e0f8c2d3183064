import type { ProductOptionRecord, ProductRecord } from '#domain/products';

interface OptionCategory {
  name: string;
  options: (ProductOptionRecord & { disabled: boolean })[];
  /** Whether one of them has been chosen. */
  made: boolean;
}

/** What there is to choose with a product, as it stands after these choices. */
export function optionCategories(
  { disallowMultiInCategorySelect }: Pick<ProductRecord, 'disallowMultiInCategorySelect'>,
  options: readonly ProductOptionRecord[],
  chosen: ReadonlySet<string>,
): OptionCategory[] {
  return [...new Set(options.map(({ category }) => category))].map((name) => {
    const its = options.filter(({ category }) => category === name);
    const first = its.find(({ id }) => chosen.has(id));
    const isDisabled = (option: ProductOptionRecord) => !!first && disallowMultiInCategorySelect && option !== first;
    return {
      name,
      made: !!first,
      options: its.map((option) => ({ ...option, active: chosen.has(option.id), disabled: isDisabled(option) })),
    };
  });
}
