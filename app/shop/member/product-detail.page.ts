/*
 * Shows one product and puts it into the cart with the chosen options, quantity and note. The
 * stored record passes through a visibility check first, and the options, categories, text blocks
 * and price derive from what comes out, so a product that is loading or closed to this person
 * offers nothing. Choices and quantity are signals that the price, availability and button text
 * follow. Ordering checks the choices, adds the product, resets the quantity and then opens the
 * cart or the product's own follow-up address.
 */
import { Component, computed, inject, input, linkedSignal, signal, untracked } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCheckbox } from '@ionic/angular/ion-checkbox';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonNote } from '@ionic/angular/ion-note';
import { isMarkup } from '#domain/markup';
import { exact, round } from '#domain/money';
import { choiceProblem, type ProductRecord, Stock, isForSale, isOnlyShown, isSwitchedOff, priceWith, productsPath } from '#domain/products';
import { asTitle } from '#domain/users';
import { isVisible } from '#domain/visibility';
import { ContentComponent } from '../../content/content.component';
import { CarouselComponent } from '../../content/carousel.component';
import { asMet } from '../../core/as-met';
import { AuthService } from '../../core/auth.service';
import { keepTyped } from '../../core/keep-typed';
import { live } from '../../core/live';
import { moneyWriter } from '../../core/money';
import { linkOpener } from '../../core/open-link';
import { SanitizePipe } from '../../core/sanitize.pipe';
import { missingGuide } from '../../core/to-missing';
import { GoneComponent } from '../../kit/page/gone.component';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { NavbarComponent } from '../../kit/page/navbar.component';
import { NotShownComponent } from '../../kit/page/not-shown.component';
import { PictureDirective } from '../../kit/picture.directive';
import { askForNotes } from '../../orders/ask-for-notes';
import { OrderService } from '../../orders/order.service';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';
import { ProductOptionsService } from '../product-options.service';
import { optionCategories } from './option-categories';

/** A product, with what there is to choose before it goes into the cart. */
@Component({
  selector: 'product-detail',
  imports: [
    CarouselComponent,
    ContentComponent,
    GoneComponent,
    IonButton,
    IonCheckbox,
    IonFooter,
    IonIcon,
    IonItem,
    IonLabel,
    IonNote,
    MemberPageComponent,
    NavbarComponent,
    NotShownComponent,
    PictureDirective,
    SanitizePipe,
  ],
  templateUrl: './product-detail.page.html',
  styleUrl: './product-detail.page.css',
})
export class ProductDetail {
  protected readonly asTitle = asTitle;
  protected readonly isMarkup = isMarkup;
  protected readonly money = moneyWriter();
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly orders = inject(OrderService);
  private readonly overlays = inject(Overlays);
  private readonly openLink = linkOpener();
  private readonly service = inject(ProductOptionsService);
  readonly pid = input.required<string>();

  /**
   * Passed as a function because pid is a required input, which throws when read before Angular
   * has set it.
   */
  private readonly stored = live(() => this.database.doc<ProductRecord>(`${productsPath}/${this.pid()}`));
  /**
   * The functions here read asMet, a field set up further down. That works because they are called
   * later; reading it directly at this point would find it undefined.
   */
  protected readonly waiting = {
    loading: () => this.stored.loading() || this.service.loadingOptions() || this.asMet.loading() || !this.auth.viewerKnown(),
    error: () => this.stored.error(),
  };
  private readonly asMet = asMet('products');
  /** The rule that keeps this person out. Staff see what they sell. */
  protected readonly closed = computed(() => {
    const its = this.stored();
    // The product's own rule is looked up only once everything has loaded, and not for staff.
    // Until then an empty rule is checked, so nobody is judged by half-loaded data.
    const rule = its && !this.waiting.loading() && !this.auth.entersControls() ? this.asMet(its) : {};
    return isVisible(rule, this.auth.viewer(), { allIsEveryone: true }) ? null : rule;
  });
  /**
   * The gate for the rest of the page: null while loading and when a rule closes the product. The
   * computeds below that use menuItem()! have no check at runtime, so the template must not read
   * them before this has a value.
   */
  protected readonly menuItem = computed(() => (this.waiting.loading() || this.closed() ? null : this.stored()));
  /** Others are only on display. */
  protected readonly isSold = computed(() => !!this.menuItem() && !isOnlyShown(this.menuItem()!));
  /**
   * Built from the stored record, not from menuItem, so it doesn't wait for the visibility check.
   */
  protected readonly name = computed(() => {
    const product = this.stored();
    return product ? { ...product, name: product.title, image: product.imageUrls[0] } : null;
  });

  protected readonly quantity = signal(1);
  /** What the cart has by now. */
  private readonly added = signal<string | null>(null);
  /** It stays for the next one of the same order. */
  protected readonly notes = linkedSignal<number, string | null>({
    source: this.orders.made,
    // Runs again when orders.made changes. A note equal to the one already added is then cleared,
    // while one typed since is kept: after adding "Gift" and typing "Blue", "Blue" survives the
    // order. Reading added untracked keeps the act of adding from clearing the note at once.
    computation: (_, before) => (before && before.value !== untracked(this.added) ? before.value : null),
  });
  /**
   * Offers a note for keeping only while it is not empty and not yet in the cart. A kept note
   * fills the field only if that is still null, so it can't overwrite what has been typed
   * meanwhile.
   */
  private readonly noteTyped = keepTyped<{ notes: string }>(
    computed(() => `note on ${this.pid()}`),
    () => (this.notes() && this.notes() !== this.added() ? { notes: this.notes()! } : null),
    ({ notes }) => this.notes.update((now) => now ?? notes),
  );
  protected readonly showsNote = computed(() => !!this.orders.checkoutSettings()?.showCheckoutNote);

  private readonly chosen = signal<ReadonlySet<string>>(new Set());
  /**
   * Follows the order of ids in the product. An id the service doesn't know becomes an empty list,
   * which flatMap drops, so a removed option just disappears.
   */
  private readonly offered = computed(() => this.menuItem()?.options.flatMap((id) => this.service.returnOptionFromId(id) ?? []) ?? []);
  private readonly options = computed(() => this.offered().filter(({ id }) => this.chosen().has(id)));
  protected readonly categories = computed(() => {
    const product = this.menuItem();
    return product ? optionCategories(product, this.offered(), this.chosen()) : [];
  });

  /**
   * Blocks titled "prohibit" land in neither list; all others except "post" go into pre.
   */
  protected readonly blocks = computed(() => {
    const blocks = this.menuItem()?.detailMarkdown ?? [];
    return {
      pre: blocks.filter(({ title }) => title !== 'post' && title !== 'prohibit'),
      post: blocks.filter(({ title }) => title === 'post'),
    };
  });

  private readonly lid = this.auth.getCurrentActiveLocationLid;
  /**
   * Multiplies before it rounds, so rounding errors don't grow with the quantity: 3 at 4.25 make
   * 12.75.
   */
  protected readonly returnPrice = computed(() => round(exact(priceWith(this.menuItem()!, this.options()) * this.quantity()), 2));

  protected readonly isSwitchedOff = computed(() => isSwitchedOff(this.menuItem()!, this.lid()));
  /**
   * Depends on the quantity and chosen options too, so one step up can make a product unavailable
   * that was on offer a moment ago.
   */
  protected readonly isUnavailable = computed(() => {
    const product = { ...this.menuItem()!, id: this.pid() };
    const options = this.options().map(({ id }) => id);
    return !isForSale(product, this.auth.viewer()) || new Stock(this.lid()).isShort(product, options, this.quantity());
  });
  private readonly toMissing = missingGuide();
  /**
   * A quantity of 1 is left out of the text: with 3, "Add #quantity" becomes "Add 3". A missing or
   * empty text falls back to "Add to cart".
   */
  protected readonly returnCta = computed(() => {
    if (this.isUnavailable()) return 'Currently unavailable';
    const quantity = this.quantity() > 1 ? `${this.quantity()}` : '';
    return this.menuItem()!.addToOrderCta?.replace('#quantity', () => quantity) || 'Add to cart';
  });

  /**
   * Stops at 1, so a step of -1 from there changes nothing. There is no upper limit here;
   * isUnavailable deals with too many.
   */
  protected adjustQuantity(step: number): void {
    this.quantity.update((quantity) => Math.max(1, quantity + step));
  }

  /**
   * Builds a new Set each time, because a signal compares by identity and would not notice a
   * change inside the old one. It doesn't enforce one choice per category; optionCategories only
   * marks the others as disabled.
   */
  protected choose(id: string, active: boolean): void {
    this.chosen.update((chosen) => new Set(active ? [...chosen, id] : [...chosen].filter((one) => one !== id)));
  }

  protected addNote = () => askForNotes(this.overlays, this.notes);

  private adding = false;

  protected async orderAlert(): Promise<void> {
    // What comes next takes a moment to appear, in which a second tap must not add another one
    if (this.adding) return;
    // Checked before adding is set, so someone sent to a category without a choice can try again
    // straight away.
    const problem = choiceProblem(this.menuItem()!, this.offered(), this.chosen());
    if (problem) return this.toMissing('.category:not(.made)', problem);
    this.adding = true;
    const product = this.menuItem()!;
    const options = this.options().map((option) => ({ ...option, active: true }));
    const price = priceWith(product, options);
    // The price is for a single unit with its options, and the quantity goes along separately. The
    // call is not awaited, so the page moves on without waiting for it.
    void this.orders.addToOrder({ ...product, id: this.pid(), price, options, orderNotes: this.notes() }, this.quantity());
    // Has to come before noteTyped: from here on the note counts as added, and the function given
    // to keepTyped returns null for it.
    this.added.set(this.notes());
    this.noteTyped();
    // Reset only after addToOrder has received the old quantity. The chosen options stay as they
    // are.
    this.quantity.set(1);
    try {
      await (product.onAddToCartRoute ? this.openLink(product.onAddToCartRoute) : this.orders.displayCart());
    } finally {
      // Released in finally, so a cart or link that fails to open doesn't leave the button dead.
      this.adding = false;
    }
  }
}
