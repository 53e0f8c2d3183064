import { Injectable, type Signal, type WritableSignal, computed, inject, signal } from '@angular/core';
import { type BookableItem, type BookableRecord } from '#domain/bookables';
import { type CollectionFeature, features } from '#domain/collections';
import type { Data } from '#domain/documents';
import type { FormRecord } from '#domain/forms/form';
import { type ProductOptionRecord, type ProductRecord, hasNoPrice, priceWith, productOptionsPath } from '#domain/products';
import type { SubscribableRecord } from '#domain/subscriptions';
import { type Live, live } from '../../core/live';
import { moneyWriter } from '../../core/money';
import { DATABASE } from '../../platform/hosts';

/** A product with its options, as the till shows them. */
type OfferedProduct = Omit<ProductRecord, 'options' | 'price'> & { options: ProductOptionRecord[]; price: number };

/** What staff are setting up. */
interface OpenPanel {
  /** The name of what is chosen in it. It is open as soon as somebody looks at something, and then nothing is chosen yet. */
  chosen(): string | null;
  add: { emit(): void };
}

export type CatalogueMode = 'store' | 'booking' | 'subscription' | 'form';

/** What sets the things of one kind apart at the till. */
interface Description<T extends Data> {
  mode: CatalogueMode;
  label: string;
  /** Its outline has the same name with "-outline". */
  icon: string;
  feature: CollectionFeature;
  /** What names no location is sold at each of them. */
  everywhere: boolean;
  records: Signal<readonly T[]> & Pick<Live<unknown>, 'loading' | 'error'>;
  image?(record: T): string | null | undefined;
  price?(record: T): string | null;
}

export interface CatalogueKind<T extends Data = Data> extends Description<T> {
  collections: Live<Data[]>;
  /** The collection that the list is narrowed to. */
  collection: WritableSignal<string | null>;
  /** The copy of the record that staff are about to add. Later changes of the record don't reach it. */
  opened: WritableSignal<T | null>;
  listed: Signal<readonly T[]>;
}

/** Everything that the business has, for staff to sell: whoever may see it, sold out or not, but no product without a price. */
@Injectable()
export class Catalogue {
  protected readonly money = moneyWriter();
  private readonly database = inject(DATABASE);

  /** One for all kinds. A collection goes before it. */
  readonly selectedFilterLocation = signal<string | null>(null);
  /** Of the opened bookable. */
  readonly selectedBookableItems = signal<readonly BookableItem[]>([]);

  private readonly panels = new Set<OpenPanel>();

  hold(panel: OpenPanel): () => void {
    this.panels.add(panel);
    return () => this.panels.delete(panel);
  }

  /** Those with something that isn't added yet. */
  readonly undecided = () => [...this.panels].filter((panel) => panel.chosen());

  closeAll(): void {
    this.selectedBookableItems.set([]);
    for (const { opened } of this.kinds) opened.set(null);
  }

  private readonly options = live(() => this.database.collection<ProductOptionRecord>(productOptionsPath), []);
  private readonly plainProducts = this.follow<ProductRecord>(features.products);
  private readonly allForms = this.follow<FormRecord>(features.forms);

  readonly products = this.kind<OfferedProduct>({
    mode: 'store',
    label: 'Products',
    icon: 'bag',
    feature: features.products,
    everywhere: true,
    records: derived(this.plainProducts, (products) => {
      const options = new Map(this.options().map((option) => [option.id, option]));
      return products
        .filter((product) => !hasNoPrice(product))
        .map(({ options: ids, ...product }) => ({
          ...product,
          price: priceWith(product, []),
          options: (ids ?? []).flatMap((id) => options.get(id) ?? []),
        }));
    }),
    image: ({ imageUrls }) => imageUrls?.[0],
    price: ({ price }) => this.money(price),
  });
  readonly bookables = this.kind<BookableRecord>({
    mode: 'booking',
    label: 'Bookings',
    icon: 'calendar',
    feature: features.bookables,
    everywhere: false,
    records: this.follow<BookableRecord>(features.bookables),
  });
  readonly subscribables = this.kind<SubscribableRecord>({
    mode: 'subscription',
    label: 'Subscriptions',
    icon: 'repeat',
    feature: features.subscribables,
    everywhere: true,
    records: this.follow<SubscribableRecord>(features.subscribables),
    price: (record) => (record.plans ? null : `${this.money(record.amount, record)}/${record.interval}`),
  });
  readonly forms = this.kind<FormRecord>({
    mode: 'form',
    label: 'Forms',
    icon: 'list-circle',
    feature: features.forms,
    everywhere: true,
    records: derived(this.allForms, (forms) => forms.filter(({ object, subordinate }) => !object && !subordinate)),
  });

  readonly kinds: readonly CatalogueKind[] = [this.products, this.bookables, this.subscribables, this.forms] as unknown as CatalogueKind[];

  private follow<T>({ items }: CollectionFeature): Live<T[]> {
    return live(
      () =>
        this.database
          .collection<T>(items.path)
          .without(...(items.unlisted ?? []))
          .orderBy('index'),
      [],
    );
  }

  private kind<T extends Data>(description: Description<T>): CatalogueKind<T> {
    const { feature, records, everywhere } = description;
    const collection = signal<string | null>(null);
    const opened = signal<T | null>(null);
    const listed = computed(() => {
      const [chosen, location] = [collection(), this.selectedFilterLocation()];
      if (chosen) return records().filter((record) => record[feature.belongsTo] === chosen);
      return location ? records().filter((record) => isSoldAt(record, location, everywhere)) : records();
    });
    const collections = live(() => this.database.collection(feature.collections.path), []);
    return { ...description, collections, collection, opened, listed };
  }
}

function isSoldAt({ availableAt }: Data, location: string, everywhere: boolean): boolean {
  const places = [availableAt].flat().filter(Boolean);
  return places.includes(location) || (everywhere && !places.length);
}

const derived = <T, R>(records: Live<T[]>, make: (records: T[]) => R[]) =>
  Object.assign(
    computed(() => make(records())),
    { loading: records.loading, error: records.error },
  );
