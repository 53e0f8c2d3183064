/*
 * Puts the steps of a sale on one page: choosing items, settling the customer, and reviewing
 * before it is submitted. `Way` holds the current mode, from which the step, the open catalogue
 * and the back button are computed. The sale lives in services that this component provides, so
 * its children share them and they end with the page. Catalogues and customer are hidden and not
 * removed, while the review is built whenever it is opened. Another page can ask for a customer or
 * a booking through the address; `enter` waits for the kept sale, settles what becomes of it, and
 * adds both.
 */
import { Component, computed, effect, inject, untracked } from '@angular/core';
import { Router } from '@angular/router';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonButton } from '@ionic/angular/ion-button';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonTabBar } from '@ionic/angular/ion-tab-bar';
import { IonTabButton } from '@ionic/angular/ion-tab-button';
import { type BookableRecord, bookablesPath, itemsOf } from '#domain/bookables';
import { type Dayjs, dayjs } from '#domain/dates';
import { type UserRecord, nameOf, toldName } from '#domain/user-records';
import { asTitle } from '#domain/users';
import { UserSearchPosService } from '../accounts/user-search-pos.service';
import { pageQuery } from '../core/address';
import { AuthService } from '../core/auth.service';
import { LocationService } from '../core/location.service';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { EmptyComponent, type Waiting } from '../kit/empty.component';
import { ListRowComponent } from '../kit/list-row.component';
import { StaffPageComponent } from '../kit/staff-page.component';
import type { Tab } from '../kit/tab-strip.component';
import { DATABASE } from '../platform/hosts';
import { Overlays } from '../platform/overlays/overlays.service';
import { CatalogueComponent } from './catalogue/catalogue.component';
import { Catalogue, type CatalogueMode } from './catalogue/catalogue';
import { PosTransaction } from './sale';
import { CustomerComponent } from './customer/customer.component';
import { CustomerStepsService } from './customer-steps.service';
import { Folds } from './fold.component';
import { help } from './help';
import { PosReviewComponent } from './review.component';
import { KeptSale } from './kept-sale.service';
import { SaleService } from './sale.service';
import { SoldBefore } from './sold-before.service';
import { SubmissionService } from './submission.service';
import { Way } from './way';

const steps: readonly Tab[] = [
  { value: '1', label: 'Items', icon: 'add-circle' },
  { value: '2', label: 'Customer', icon: 'person' },
  { value: '3', label: 'Review', icon: 'send' },
];

/**
 * Names the modes that have a step of their own. Another mode, or none, falls back to "1": `user`
 * gives "2", `store` gives "1". `stepChange` reads this backwards and takes the first match, so
 * two modes can't share a step here.
 */
const stepOf: Record<string, string> = { user: '2', checkout: '3' };

/** Staff put together a sale, say whose it is, and submit it. What they have chosen stays while they go back and forth. */
@Component({
  selector: 'app-pos',
  imports: [
    CatalogueComponent,
    PosReviewComponent,
    CustomerComponent,
    EmptyComponent,
    IonBadge,
    IonButton,
    IonFooter,
    IonIcon,
    IonLabel,
    IonList,
    IonTabBar,
    IonTabButton,
    ListRowComponent,
    StaffPageComponent,
  ],
  providers: [
    Catalogue,
    PosTransaction,
    CustomerStepsService,
    Folds,
    KeptSale,
    SaleService,
    SoldBefore,
    SubmissionService,
    UserSearchPosService,
    Way,
  ],
  template: `
    <app-staff-page
      heading="Point of sale"
      badge="Manager"
      backTo="/controls"
      [class.grid]="step() === '1' && mode()"
      [place]="locations.nameAmongSeveral(auth.getCurrentActiveLocationLid())"
      [help]="help"
      [inside]="back()"
      [tabs]="steps"
      [tab]="step()"
      (tabChange)="stepChange($event)"
    >
      @if (kind()) {
        <ion-button actions fill="clear" aria-label="Filter" (click)="filter($event)">
          <ion-icon slot="icon-only" name="search" aria-hidden="true" />
        </ion-button>
      }
      @if (step() === '1' && (pos.isBegun() || pos.hasCustomer())) {
        <ion-list>
          <app-list-row class="below" icon="person" [heading]="buyer()" [line]="asTitle(pos.contents())">
            <ion-button actions fill="clear" (click)="beginAnew()">New sale</ion-button>
          </app-list-row>
        </ion-list>
      }
      @if (mode() === null) {
        <h2 class="section">Add to transaction</h2>
        @if (kinds().length) {
          <ion-list>
            @for (kind of kinds(); track kind.mode) {
              <app-list-row opens [icon]="kind.icon" [heading]="kind.label" (press)="way.show(kind.mode)">
                @if (linesOf(kind.mode); as count) {
                  <ion-badge slot="end" color="danger">{{ count }}</ion-badge>
                }
              </app-list-row>
            }
          </ion-list>
        } @else {
          <app-empty icon="pricetags-outline" line="Products, classes and memberships that you can sell appear here." [of]="offers" />
        }
      }
      @for (kind of catalogue.kinds; track kind.mode) {
        <app-pos-catalogue [hidden]="kind !== this.kind()" [kind]="kind" [shown]="kind === this.kind()" />
      }
      <app-pos-customer [hidden]="mode() !== 'user'" />
      @if (mode() === 'checkout') {
        <app-pos-review />
      }
      @if (step() === '1' && mode()) {
        <ion-footer class="ion-no-border">
          <ion-tab-bar [selectedTab]="mode()!">
            @for (kind of kinds(); track kind.mode) {
              @let on = kind === this.kind();
              <ion-tab-button [tab]="kind.mode" [selected]="on" (click)="way.show(kind.mode, { instead: true })">
                <ion-icon [name]="on ? kind.icon : kind.icon + '-outline'" aria-hidden="true" />
                <ion-label>{{ kind.label }}</ion-label>
                @if (linesOf(kind.mode); as count) {
                  <ion-badge color="danger">{{ count }}</ion-badge>
                }
              </ion-tab-button>
            }
          </ion-tab-bar>
        </ion-footer>
      }
    </app-staff-page>
  `,
  styles: `
    /* Four names have to stand apart on the smallest phone */
    ion-tab-button {
      --padding-start: 0;
      --padding-end: 0;
      font-size: min(var(--text-12), 4vw);
    }
  `,
})
export class PosPage {
  protected readonly auth = inject(AuthService);
  protected readonly locations = inject(LocationService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly router = inject(Router);
  private readonly overlays = inject(Overlays);
  protected readonly catalogue = inject(Catalogue);
  protected readonly pos = inject(PosTransaction);
  protected readonly asTitle = asTitle;
  protected readonly help = help;
  protected readonly steps = steps;

  /**
   * Injecting the service is what creates it, and its constructor starts the effect that stores
   * the sale. Without this field nothing would be kept, and `enter` could not wait for `restored`.
   */
  private readonly kept = inject(KeptSale);
  private readonly sale = inject(SaleService);
  protected readonly way = inject(Way);
  protected readonly mode = this.way.mode;
  protected readonly step = computed(() => stepOf[this.mode() ?? ''] ?? '1');
  /**
   * Undefined on the overview, for the customer and in the review, which hides all catalogues and
   * the filter button.
   */
  protected readonly kind = computed(() => this.catalogue.kinds.find(({ mode }) => mode === this.mode()));
  /** Developers see those, too, of which the business has none yet. */
  protected readonly kinds = computed(() => this.catalogue.kinds.filter(({ records }) => records().length || this.auth.developer()));

  protected readonly buyer = computed(() =>
    this.pos.hasCustomer() ? toldName(this.pos.customer()) || this.pos.customerName() : 'No customer',
  );

  /**
   * These are functions, so the state is read when it is asked for and not once at the start. One
   * kind that is loading is enough to count as waiting, and the first error found stands for all.
   */
  protected readonly offers: Waiting = {
    loading: () => this.catalogue.kinds.some(({ records }) => records.loading()),
    error: () => this.catalogue.kinds.map(({ records }) => records.error()).find(Boolean),
  };

  /**
   * Null on the overview, where there is no inner step to leave. The review goes back to the
   * customer; the customer and the catalogues go back to the overview.
   */
  protected readonly back = computed(() => {
    if (this.mode() === null) return null;
    return this.step() === '1'
      ? { icon: 'close', label: 'Close', press: () => this.way.show(null) }
      : { icon: 'arrow-back', label: 'Back', press: () => this.way.show(this.step() === '3' ? 'user' : null) };
  });

  constructor() {
    // Once open, a till stays where it is, wherever its staff go with their phones
    const opened = effect(() => {
      // Runs until a location is known, then ends itself before `workAt`, so that nothing this
      // call changes can start it again. `opened` can be used in its own callback because an
      // effect does not run while it is being created.
      const here = this.auth.knownLocation();
      if (!here) return;
      opened.destroy();
      this.locations.workAt(here);
    });
    const query = pageQuery();
    effect(() => {
      // `mode` alone is ordinary movement within the till; another parameter means that something
      // is asked for. `currentNavigation` is a signal, so a run that is held back by a navigation
      // is repeated when that has ended.
      const asked = query.all();
      // While the page is on its way, the address can't change again
      if (Object.keys(asked).some((name) => name !== 'mode') && !this.router.currentNavigation())
        void untracked(() => this.enter(asked).catch((error: Error) => this.tellNotAdded(error)));
    });
  }

  /** What another page has staff sell, and to whom. It counts once: who comes back to the till finds it as they left it. */
  private async enter(asked: Record<string, string>) {
    const { mode, uid, bookableId, time } = asked;
    // The request leaves the address at once, or a reload would add the same booking again. Only
    // `mode` stays. `replaceUrl` overwrites the history entry where a new one would bring the
    // request back on "back", and the entry's state is handed over because the navigation would
    // drop it.
    const forget = this.router.navigate([], { queryParams: { mode }, replaceUrl: true, state: history.state });
    const read = <T>(path: string) => this.database.doc<T>(path).get();
    // The reads and the navigation run side by side. If one of them fails, the whole fails before
    // the sale is touched, and staff are told by `tellNotAdded`. What was not asked for is null
    // and skipped below.
    const [bookable, user] = await Promise.all([
      bookableId ? read<BookableRecord>(`${bookablesPath}/${bookableId}`) : null,
      uid ? read<UserRecord>(`users/${uid}`) : null,
      forget,
    ]);
    // Until the kept sale is back, `mayServe` and `askWhose` would find an empty till and ask
    // nothing, and the restored values would then overwrite what is added here.
    await this.kept.restored;
    // A refusal ends the whole request, so the booking is not added to somebody else's sale
    // either. Without a user there is nobody to compare with, and `askWhose` takes over.
    if (user && !(await this.mayServe(user))) return;
    if (bookable && !user) await this.askWhose();
    // In this order, what is the customer's own reaches the booking, too
    if (bookable) await this.enterBookable(bookable, asked['bookableItemId'] ?? null, time ? dayjs(time) : null);
    if (user) this.pos.selectUser(user);
  }

  /** Else staff would go on with whomever the till has. */
  private tellNotAdded(error: Error) {
    console.error(error);
    return this.feedback.presentAlert('Not added', null, error.message);
  }

  /** A sale that was begun for somebody else is theirs, or it goes. */
  private async mayServe(user: UserRecord): Promise<boolean> {
    // True means that `enter` may go on. Nothing begun, or the same customer by `uid`, needs no
    // question. A sale without a customer is left to `askWhose`, since it may well be this user's.
    // Otherwise the old sale has to go, and only if staff don't confirm that is the answer false.
    const { pos } = this;
    if (!pos.isBegun() || pos.selectedUser()?.uid === user.uid) return true;
    if (!pos.hasCustomer()) return this.askWhose();
    const message = `The till still has a sale for ${pos.customerName()}. It goes if you start one for ${nameOf(user)}.`;
    if (!(await this.overlays.confirm('Start a new sale?', message, 'Start new', 'Keep it'))) return false;
    this.beginAnew();
    return true;
  }

  /** Whether what comes now belongs to what the till still has: one of both has no name yet. */
  private async askWhose(): Promise<true> {
    // Both answers lead on, so the result is true either way: "Start new" empties the till first,
    // "Add to it" leaves everything in place. `mayServe` can therefore return it as its own
    // answer.
    const { pos } = this;
    if (!pos.isBegun() && !pos.hasCustomer()) return true;
    const sale = [pos.hasCustomer() ? `a sale for ${pos.customerName()}` : 'a sale', pos.contents()].filter(Boolean).join(': ');
    const message = `The till still has ${sale}. It goes if you start a new one.`;
    if (await this.overlays.confirm('Start a new sale?', message, 'Start new', 'Add to it')) this.beginAnew();
    return true;
  }

  /**
   * Nobody waits for `giveUp()`, so the callers go on with the new sale at once, and a failure
   * there reaches the log and not the staff.
   */
  protected beginAnew() {
    this.pos.empty();
    this.catalogue.closeAll();
    void this.sale.giveUp().catch((error: unknown) => console.error(error));
  }

  private async enterBookable(bookable: BookableRecord, itemId: string | null, time: Dayjs | null) {
    // A missing `itemId` matches no item, so the bookable is opened for staff to choose from.
    const items = itemsOf(bookable).filter(({ id }) => id === itemId);
    // A time that can't be read counts as none, so an `ongoing` bookable is then opened and not
    // added with a broken start.
    const start = time?.isValid() ? time.toDate() : null;
    // Added directly only when nothing is left to ask: the item was found, and there is a start or
    // the type is not `ongoing`, which alone needs one here.
    if (items.length && (start || bookable.type !== 'ongoing')) return this.pos.addToBookableCart(bookable, items, start);
    this.catalogue.selectedBookableItems.set(items);
    this.catalogue.bookables.opened.set(bookable);
    if (items.length) await this.feedback.presentToast('Please select a time for each item', 3000);
  }

  protected async stepChange(step: string | undefined) {
    // Without this, choosing "Items" inside a catalogue would close it, because step "1" leads to
    // the overview.
    if (step === this.step()) return;
    // The questions come before the step changes, so that staff answer them with the items still
    // in view.
    if (this.step() === '1') await this.decide();
    // Looks the step up backwards: "3" finds `checkout`, while "1" finds nothing and gives null,
    // the overview.
    void this.way.show(Object.keys(stepOf).find((mode) => stepOf[mode] === step) ?? null);
  }

  /** What was chosen and not added may be forgotten, or the last customer's. */
  private async decide() {
    // Each answer is awaited, so the questions come one after another. "Add" emits the panel's own
    // `add`, and "Leave out" changes nothing in the panel.
    for (const panel of this.catalogue.undecided()) {
      const message = `"${asTitle(panel.chosen()!)}" is chosen, and not added yet.`;
      if (await this.overlays.confirm('Part of this sale?', message, 'Add', 'Leave out')) panel.add.emit();
    }
  }

  protected async filter(event: Event) {
    // Loaded when it is first needed, which keeps the popover out of the code that the page itself
    // loads.
    const { FilterPopover } = await import('./catalogue/filter.popover');
    await this.overlays.openPopover(FilterPopover, { kind: this.kind(), catalogue: this.catalogue }, { event });
  }

  protected linesOf(mode: CatalogueMode): number {
    // Only the list that is asked for gets read. It counts lines and not pieces: one product with
    // a quantity of 3 gives 1. An empty list gives 0, for which the template draws no badge.
    const lists = {
      store: this.pos.cart,
      booking: this.pos.bookingCart,
      subscription: this.pos.subscribableCart,
      form: this.pos.formCart,
    };
    return lists[mode]().length;
  }
}
