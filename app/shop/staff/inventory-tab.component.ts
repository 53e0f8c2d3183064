/*
 * Shows the stock trackers of a stored product and lets staff add, edit and delete them, take in
 * deliveries and open the logs. What is shown derives from the product input, so a stored change
 * appears once that input brings it. Editing works on a copy in a list of at most one element;
 * what is left in that list when the modal closes decides what changeTracker stores. A new tracker
 * leads straight on to the intake sheet. The handlers need a product id, and the template offers
 * them only where there is a product.
 */
import { Component, Injector, computed, inject, input, output, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import type { Data } from '#domain/documents';
import { type InventoryTracker, type ProductRecord, countsSame } from '#domain/products';
import { LocationService } from '../../core/location.service';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { elementDraft } from '../../kit/element-draft';
import { ElementModalComponent } from '../../kit/element-modal.component';
import { EmptyComponent } from '../../kit/empty.component';
import { ListRowComponent } from '../../kit/list-row.component';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';
import { changeTracker } from './inventory';
import { StockIntakeModal } from './stock-intake.modal';
import { StockLogsModal } from './stock-logs.modal';
import { trackerKind } from './trackers';

const inWords = new Intl.ListFormat('en');

/** What there is of a product. All that is done here is stored at once, apart from the editor's own save. */
@Component({
  selector: 'app-inventory-tab',
  imports: [EmptyComponent, IonButton, IonIcon, IonItem, IonLabel, ListRowComponent],
  template: `
    @if (product(); as product) {
      <div class="list">
        <ion-item>
          <ion-label>Trackers</ion-label>
          <ion-button slot="end" fill="clear" aria-label="Add tracker" (click)="manageProductInventoryTrackers()">
            <ion-icon slot="icon-only" name="add-circle-outline" aria-hidden="true" />
          </ion-button>
        </ion-item>
        @for (tracker of trackers(); track tracker.id) {
          @let name = kind.title(tracker, $index);
          <app-list-row [heading]="name" [line]="kind.note(tracker)">
            <ion-button
              slot="start"
              fill="outline"
              [color]="tracker.number > 0 ? 'dark' : 'danger'"
              [attr.aria-label]="tracker.number + ' in stock, logs of ' + name"
              (click)="viewLogs(tracker)"
            >
              {{ tracker.number }}
            </ion-button>
            <ion-button actions fill="clear" [attr.aria-label]="'Add inventory to ' + name" (click)="addLog(tracker)">
              <ion-icon slot="icon-only" name="add-circle" aria-hidden="true" />
            </ion-button>
            <ion-button
              actions
              fill="clear"
              color="medium"
              [attr.aria-label]="'Edit ' + name"
              (click)="manageProductInventoryTrackers(tracker)"
            >
              <ion-icon slot="icon-only" name="pencil" aria-hidden="true" />
            </ion-button>
          </app-list-row>
        } @empty {
          <p class="muted">None. Without a tracker, this product never sells out.</p>
        }
        @if (trackers().length && uncounted()) {
          <p class="muted">Not counted at {{ uncounted() }}: it never sells out there.</p>
        }
      </div>
    } @else {
      <app-empty
        icon="cube-outline"
        heading="Not in the shop yet"
        line="Add the product first, then count what you have of it."
        button="Add product"
        (press)="missing.emit()"
      />
    }
  `,
  styles: `
    p {
      margin: 0;
      padding: var(--space-16);
    }
    ion-button[slot='start'] {
      min-width: 56px;
      margin-inline-end: var(--space-12);
      font-variant-numeric: lining-nums tabular-nums;
    }
  `,
})
export class InventoryTabComponent {
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly injector = inject(Injector);
  private readonly locations = inject(LocationService);
  private readonly overlays = inject(Overlays);

  /** As it is stored by now. */
  readonly product = input.required<ProductRecord | null>();
  readonly productId = input.required<string | null>();
  /** The options that are ticked on this page, stored or not. */
  readonly options = input.required<readonly string[]>();
  /** Somebody wants to count what isn't stored yet. */
  readonly missing = output();

  /**
   * Empty both for a product without trackers and for one that isn't stored yet; the template
   * tells the two apart by the product itself.
   */
  protected readonly trackers = computed(() => this.product()?.inventoryTrackers ?? []);
  /**
   * The location of the tracker that is being edited, null for a new one. It is set before the
   * editor opens, because kind reads it.
   */
  private readonly place = signal<string | null>(null);
  /**
   * Gets functions instead of values, so that it reads the ticked options and the place as they
   * are when it needs them.
   */
  protected readonly kind = trackerKind(
    () => this.options(),
    () => this.place(),
  );
  /** Where it never sells out, though it does elsewhere. */
  protected readonly uncounted = computed(() => {
    // With locations Main and North and a single tracker at Main, this holds Main's id, and the
    // text below is "North". Once every location has a tracker the list is empty and the template
    // leaves the note out.
    const counted = new Set(this.trackers().map(({ location }) => location));
    return inWords.format(this.locations.locations().flatMap(({ id, name }) => (counted.has(id) ? [] : name)));
  });
  /**
   * What the intake sheet can choose from. The place is added to the label, because trackers at
   * different locations may have the same title.
   */
  private readonly counted = computed(() =>
    this.trackers().map((its, i) => ({
      value: its.id,
      label: this.locations.withPlace(this.kind.title(its, i), its.location),
      number: its.number,
    })),
  );

  protected async manageProductInventoryTrackers(tracker: InventoryTracker | null = null) {
    this.place.set(tracker?.location ?? null);
    // The tracker is copied, so edits don't reach the record on display. An empty list means that
    // a new one is to be made.
    const list = signal<readonly Data[] | null>(tracker ? [{ ...tracker }] : []);
    // Lives only as long as the modal: it is the parent scope of the draft and is destroyed after
    // closing.
    const injector = Injector.create({ providers: [], parent: this.injector });
    const element = elementDraft(this.kind, list, list()![0] ?? null, injector);
    const { role } = await this.overlays.openModal(ElementModalComponent, { element }, { cssClass: 'tall' });
    injector.destroy();
    // The list tells what happened. An edited tracker that is still there counts only if the role
    // is "done"; one that is gone is to be deleted, whatever the role. For a new one, an empty
    // list means that nothing was made, and the method ends.
    const now = (list()![0] ?? null) as InventoryTracker | null;
    // Who closes it wants nothing changed
    if (tracker ? now && role !== 'done' : !now) return;
    // a second one would leave out what the first one counts: a delivery belongs there
    const same = !tracker && this.trackers().find(countsSame(now!));
    // Nothing is created in this case: the intake is opened for the tracker that exists.
    if (same) return void (await this.addLog(same));
    // Both given means an edit, null first an addition, null last a deletion. The write starts
    // here; the promise is used twice below, once for feedback on the save and once for its
    // answer, without writing again.
    const change = changeTracker(this.database, this.productId()!, tracker, now);
    if (!(await this.feedback.saved(change))) return;
    if (await change) await this.feedback.presentToast('Another tracker counts the same. They are one now.', 4000);
    // Until there is something to count, nobody can buy it
    if (now && !tracker) await this.addLog(now);
  }

  /**
   * Hands over the signal counted, not its present value, so the sheet can read numbers that
   * change while it is open.
   */
  protected addLog({ id }: InventoryTracker) {
    return this.overlays.openSheet(StockIntakeModal, { productId: this.productId()!, trackerId: id, trackers: this.counted });
  }

  protected viewLogs({ id }: InventoryTracker) {
    return this.overlays.openSheet(StockLogsModal, { productId: this.productId()!, trackerId: id });
  }
}
