/*
 * Edits one bookable in a draft that everything here shares: the tabs read its record, the form
 * writes to it, and the buttons for dates, rules and pauses update it. Before saving or deleting,
 * the page has the dates that would fall away called off, and a refusal stops it. After adding or
 * saving, it asks for the free times to be worked out again. The fields build on one another from
 * top to bottom: the draft comes first, then the zone and what surrounds the items, then the tabs,
 * and last the form, which takes its rules from the tabs.
 */
import { Component, computed, inject, input, linkedSignal, signal } from '@angular/core';
import { applyEach, form, readonly, validate } from '@angular/forms/signals';
import { Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { firstValueFrom } from 'rxjs';
import { type BookableItem, type BookableRecord, calledOff, newBookable } from '#domain/bookables';
import { copyOfBookable } from '#domain/bookings';
import { pausesForClasses, timesOnOtherClocks } from '#domain/class-rules';
import { features } from '#domain/collections';
import type { Data } from '#domain/documents';
import { newId } from '#domain/documents';
import { knownZone } from '#domain/time-zones';
import { live } from '../../../core/live';
import { moneyWriter } from '../../../core/money';
import { LocationService } from '../../../core/location.service';
import { PaymentService } from '../../../core/payment.service';
import { AuthService } from '../../../core/auth.service';
import { UiFeedbackService } from '../../../core/ui-feedback.service';
import { itemDraft } from '../../../kit/collections/item-draft';
import { EditorPageComponent } from '../../../kit/editor-page.component';
import { EditorToolsComponent } from '../../../kit/editor-tools.component';
import { type Any, orNone, rulesOf } from '../../../kit/field-rows';
import { RowDirective } from '../../../kit/field-rows.component';
import { groupChoices } from '../../../kit/group-choices';
import { ListRowComponent } from '../../../kit/list-row.component';
import { locationChoices, recordChoices } from '../../../kit/record-choices';
import { type RestrictLine, RestrictTab } from '../../../kit/restrict-tab.component';
import { DATABASE } from '../../../platform/hosts';
import { Overlays } from '../../../platform/overlays/overlays.service';
import { BookablesService } from '../../bookables.service';
import { bookableCollections } from '../bookable-collections';
import { callingOff, peopleHaveBooked, whoComes } from '../calling-off';
import { bookableTabs, help } from './bookable-tabs';
import { classKind, isPast } from './item-kinds';
import { ruleKind } from './rule-kind';
import { LengthFieldComponent, StartFieldComponent } from './time-span';

/** The free times of a bookable are worked out once its record has settled. */
const settled = 3000;

/** Adds, edits and deletes one bookable: a calendar, an event or a class. */
@Component({
  selector: 'bookables-crud',
  imports: [
    EditorPageComponent,
    EditorToolsComponent,
    IonButton,
    IonIcon,
    IonItem,
    IonLabel,
    LengthFieldComponent,
    ListRowComponent,
    RestrictTab,
    RowDirective,
    StartFieldComponent,
  ],
  template: `
    @let its = draft.record();
    <app-editor-page
      #page
      heading="Bookable"
      [listRoute]="draft.listRoute()"
      [draft]="editor"
      [form]="form"
      [texts]="{ added: 'Added bookable', saved: 'Saved bookable' }"
      [help]="help"
      helpId="bookable-helper-modal"
      [tabs]="tabs"
      [(tab)]="segment"
      [beforeSave]="beforeSave"
      [beforeDelete]="beforeDelete"
    >
      <app-editor-tools slot="fixed" type="bookable" [feature]="its" [route]="draft.id() && '/bookables/' + draft.id()" />
      <ng-template appRow="eventOptions.startTime">
        <app-start-field [start]="form.eventOptions.startTime" [end]="form.eventOptions.endTime" [zone]="zone()" />
      </ng-template>
      <ng-template appRow="eventOptions.endTime">
        <app-length-field [start]="form.eventOptions.startTime" [end]="form.eventOptions.endTime" [zone]="zone()" />
      </ng-template>

      <ng-template appRow="ongoingOptions.recurringUnavailable">
        <ion-item button detail (click)="autoCreateRecurringUnavailabilities()">
          <ion-label class="ion-text-wrap">Create from the times of classes</ion-label>
        </ion-item>
      </ng-template>

      <ng-template appRow="id">
        <ion-item>
          <ion-label>Reminders</ion-label>
          <ion-button slot="end" fill="clear" aria-label="Add reminder" (click)="openAutoreminder('add')">
            <ion-icon slot="icon-only" name="add-circle-outline" aria-hidden="true" />
          </ion-button>
        </ion-item>
        @for (reminder of autoprocessors(); track reminder['id']) {
          <app-list-row
            opens
            [heading]="reminder['name'] || 'unnamed'"
            [note]="'' + (reminder['processTemplates']?.length ?? 0)"
            (press)="openAutoreminder(reminder['id'])"
          />
        } @empty {
          <p class="muted">
            By default, bookings will be added to the user’s calendar, which will provide reminders. Where the calendar is not available, a
            push notification will be sent 60 mins prior to the booking. If you need to customize the reminder flow you can use
            "autoreminders". Press (+) to create an autoreminder for this bookable.
          </p>
        }
      </ng-template>

      @switch (segment()) {
        @case ('rules') {
          @if (draft.id() && its.recurranceConfigs.length) {
            <ion-button expand="block" fill="clear" color="medium" (click)="forceUpdate()">Force update</ion-button>
          }
        }
        @case ('items') {
          @if (its.type === 'recurring') {
            @if (numberPast()) {
              <ion-button expand="block" fill="clear" (click)="showsPast.set(!showsPast())">
                {{ showsPast() ? 'Hide' : 'Show' }} {{ numberPast() }} past
              </ion-button>
            }
            @if (its.recurringOptions.bookableItems.length) {
              <ion-button expand="block" fill="clear" color="danger" (click)="deletePastBookableItems()">Delete items</ion-button>
            } @else {
              <ion-button expand="block" fill="outline" (click)="segment.set('rules')">
                <ion-icon slot="start" name="repeat" aria-hidden="true" />Repeat it every week
              </ion-button>
            }
          }
        }
        @case ('restrictions') {
          <app-restrict-tab [lines]="restrictLines" [labels]="restrictLabels" [form]="$any(form)" />
        }
      }
      @if (draft.state() === 'new' && segment() !== 'details' && form().valid()) {
        <ion-button expand="block" (click)="page.add()">Add bookable</ion-button>
      }
    </app-editor-page>
  `,
  styles: `
    p {
      margin: 0;
      padding: 0 var(--space-16) var(--space-16);
    }
  `,
})
export class BookablesCrud {
  private readonly auth = inject(AuthService);
  private readonly bookables = inject(BookablesService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly locations = inject(LocationService);
  private readonly overlays = inject(Overlays);
  private readonly payments = inject(PaymentService);
  private readonly router = inject(Router);
  readonly bid = input<string>();

  protected readonly help = help;
  protected readonly restrictLines: readonly RestrictLine[] = ['authStates', 'platforms', 'requiredGroups', 'restrictedGroups'];
  protected readonly restrictLabels = { authStates: 'Only show authenticated', platforms: 'Only show platforms' };

  /**
   * The open tab, bound both ways to the editor page. The code sets it too, so its values have to
   * be those that bookableTabs gives its tabs.
   */
  protected readonly segment = signal('details');
  protected readonly draft = itemDraft<BookableRecord>(bookableCollections, {
    id: () => this.bid(),
    // A new bookable starts at the location known for the user. storedAt falls back to the same
    // one, so that the times of a new draft and the clocks they are read on agree.
    fresh: () => ({ ...newBookable(), availableAt: this.auth.knownLocation() }),
    changeType: 'bookables',
    logged: copyOfBookable,
    elementIds: true,
  });
  /**
   * The draft for the editor page, with add and save replaced. Both still go through the draft's
   * own, and when that fails the free times aren't asked for.
   */
  protected readonly editor = {
    ...this.draft,
    add: async () => {
      const id = await this.draft.add();
      // What the rules have made
      if (this.segment() === 'rules') this.segment.set('items');
      // Needs the id that the draft has after adding; without one it does nothing.
      this.forceComputeBookings();
      return id;
    },
    // Resolves without waiting for the timer, so the user isn't held up. The id and type are read
    // when the timer fires, three seconds later.
    save: async () => {
      await this.draft.save();
      setTimeout(() => this.forceComputeBookings(), settled);
    },
  };

  private readonly zoneAt = (location: string | null) => knownZone(this.locations.returnTimeZone(this.locations.standing(location)));
  protected readonly zone = computed(() => this.zoneAt(this.draft.record().availableAt));
  private readonly storedAt = computed(() => (this.draft.stored() ? this.draft.stored()!.availableAt : this.auth.knownLocation()));
  /** The location on whose clocks the draft has its times. */
  private readonly clocksOf = linkedSignal(() => this.storedAt());
  private readonly money = moneyWriter();
  private readonly price = (price: number | null | undefined) => this.money(price, this.draft.record());
  /**
   * Shared by the tabs, the rules and the dates. It passes signals and functions on, not their
   * present values, so that all of them follow the draft.
   */
  private readonly around = { record: this.draft.record, zone: this.zone, groups: groupChoices(), money: this.price };
  private readonly callOff = callingOff();
  private readonly whoComes = whoComes();
  /**
   * Gives the rule editor a sentence about the people booked on these dates. A bookable not stored
   * yet has no bookings, hence the empty text.
   */
  private readonly booked = async (dates: readonly string[]) => {
    const stored = this.draft.state() === 'ready' && this.draft.stored();
    if (!stored) return '';
    // The rule has changed already: without the answer, its dates still have to follow
    const found = await this.overlays.busy(() => this.whoComes(stored, dates).catch(() => null));
    return found ? `${peopleHaveBooked(found)} them.` : 'Who has booked them can’t be seen at the moment.';
  };
  /**
   * Compares the stored record with the draft to find the dates that fall away, so it has to run
   * while the stored one is still the old one. A new bookable has nothing to call off and passes
   * at once; otherwise a falsy answer from callOff becomes false.
   */
  protected readonly beforeSave = async () => {
    const stored = this.draft.state() === 'ready' && this.draft.stored();
    return !stored || !!(await this.callOff(stored, calledOff(stored, this.draft.record()), this.zone()));
  };
  /**
   * Needs a stored bookable. It passes null where beforeSave passes the dates found by comparing,
   * as there is no draft to compare with when the whole bookable goes.
   */
  protected readonly beforeDelete = async () => !!(await this.callOff(this.draft.stored()!, null, this.zone()));
  protected readonly showsPast = signal(false);
  protected readonly numberPast = computed(() => this.draft.record().recurringOptions.bookableItems.filter(isPast).length);

  /**
   * A reminder belongs to this bookable when its list of trigger ids contains the id, and the
   * marker sets reminders apart from other processes. Without an id there is nothing to ask for,
   * hence null.
   */
  protected readonly autoprocessors = live(() => {
    const id = this.draft.id();
    const all = this.database.collection<Data>('autoprocessors');
    return id ? all.where('triggerFilterIds', 'array-contains', id).where('marker', '==', 'autoreminder') : null;
  }, []);

  protected readonly tabs = bookableTabs({
    ...this.around,
    isStored: () => this.draft.state() !== 'new',
    locations: locationChoices(() => this.draft.record().availableAt),
    // Expects the record with its new location already in it. The old zone has to be read before
    // clocksOf moves on. Say the stored location is in zone A and staff pick one in B, then one in
    // C: the times go from A to B, then from B to C. Had clocksOf stayed behind, the second step
    // would count from A again, on times that are B's by now. Within one zone no times change, but
    // clocksOf still moves.
    moved: (bookable) => {
      const [from, to] = [this.zoneAt(this.clocksOf()), this.zoneAt(bookable.availableAt)];
      this.clocksOf.set(bookable.availableAt);
      return from === to ? {} : timesOnOtherClocks(bookable, { from, to, now: new Date() });
    },
    segments: orNone(recordChoices(features.segments.items)),
    rule: ruleKind(this.around, this.overlays, (dates) => this.booked(dates)) as Any,
    date: classKind(this.around, this.showsPast) as Any,
    collectionRow: { ...this.draft.collectionRow, label: 'Switch collection' },
    // Goes by weekly rules, not by dates: a class whose dates were added one by one doesn't count.
    hasClasses: () => this.bookables.bookables().some(({ recurranceConfigs }) => recurranceConfigs?.length),
  });
  /**
   * The form works directly on the draft's record, so what is typed and what the methods below
   * change is one and the same state.
   */
  protected readonly form = form(this.draft.record, (path) => {
    rulesOf(this.tabs)(path);
    // Nobody edits them here. Else each of thousands became a field, and the page stood still.
    applyEach(path.ongoingOptions.bookableItems, ({ availableTimes }) => readonly(availableTimes!));
    // Asks for a date just while the bookable is new: a new class with 0 dates is invalid, which
    // also hides the Add button below the tabs. A stored class may become empty, or else nobody
    // could save after deleting all its dates.
    validate(path.recurringOptions.bookableItems, ({ value, valueOf }) => {
      const isMissing = this.draft.state() === 'new' && valueOf(path.type) === 'recurring' && !value().length;
      return isMissing ? { kind: 'items', message: 'A class needs a day: add a recurring' } : null;
    });
  });

  /**
   * Each type has its own computation. Without an id or a type nothing is asked for.
   */
  private forceComputeBookings() {
    const [id, { type }] = [this.draft.id(), this.draft.record()];
    if (!id) return;
    if (type === 'event') this.bookables.setComputeEventAvailabilities(id);
    if (type === 'recurring') this.bookables.setComputeClassAvailabilities(id);
    if (type === 'ongoing') this.bookables.setComputeCalendarAvailabilities(id);
  }

  /**
   * Makes new objects on the way down to the list, because a signal compares by reference and
   * wouldn't notice a change inside the old record. The other recurring options are kept.
   */
  private setClasses(bookableItems: BookableItem[]) {
    this.draft.record.update((bookable) => ({ ...bookable, recurringOptions: { ...bookable.recurringOptions, bookableItems } }));
  }

  /**
   * Changes the draft; what that calls off is settled in beforeSave. Of 10 dates with 7 past,
   * 'past' leaves 3. Any other role than the two below leaves the list as it is.
   */
  protected async deletePastBookableItems() {
    const { role } = await this.overlays.ask({
      header: 'Delete items',
      message: 'Delete all past bookable items?',
      buttons: [
        { text: 'Cancel', role: 'cancel' },
        { text: 'Delete past', role: 'past' },
        { text: 'Delete all', role: 'all' },
      ],
    });
    if (role === 'all') await this.deleteAll();
    if (role === 'past') this.setClasses(this.draft.record().recurringOptions.bookableItems.filter((item) => !isPast(item)));
  }

  /**
   * Asks about the rules as well, since they would make the dates again. Without rules there is
   * nothing to ask, and the role is set to 'dates' directly.
   */
  private async deleteAll() {
    const rules = this.draft.record().recurranceConfigs.length;
    const { role } = !rules
      ? { role: 'dates' }
      : await this.overlays.ask({
          header: rules === 1 ? 'And the weekly rule?' : `And the ${rules} weekly rules?`,
          message: 'As long as it is there, it makes all classes again within a day. Those that you have called off stay closed.',
          buttons: [
            { text: 'Cancel', role: 'cancel' },
            { text: 'Keep rules', role: 'dates' },
            { text: 'Delete rules', role: 'rules' },
          ],
        });
    // Cancelling this second question keeps the dates too, although "Delete all" was chosen in the
    // first.
    if (role !== 'dates' && role !== 'rules') return;
    this.setClasses([]);
    if (role === 'rules') this.draft.record.update((bookable) => ({ ...bookable, recurranceConfigs: [] }));
  }

  /**
   * Works out the pauses from the rules of the bookables and the draft's location, and appends
   * them to those already there. They land in the draft, so staff can edit them before saving.
   */
  protected async autoCreateRecurringUnavailabilities() {
    const sure = await this.overlays.confirm(
      'Auto create',
      'Do you wish to auto create recurring unavailabilities for the bookable? This will use all other bookables class rules to create ' +
        'unavailabilities. You can edit them from there.',
      'Create',
    );
    if (!sure) return;
    const pauses = pausesForClasses(this.bookables.bookables(), this.draft.record().availableAt, newId);
    this.draft.record.update((bookable) => {
      const { ongoingOptions } = bookable;
      const recurringUnavailable = [...ongoingOptions.recurringUnavailable, ...pauses];
      return { ...bookable, ongoingOptions: { ...ongoingOptions, recurringUnavailable } };
    });
  }

  /**
   * The reminders are listed in a sheet, which has to close first so that it doesn't stay over the
   * next page. Instead of an id, 'add' opens a new one; the marker and bookable go along, the two
   * things the list above is filtered by.
   */
  protected async openAutoreminder(id: string) {
    await this.overlays.closeModal();
    await this.router.navigate(['/controls/autoprocess-manager', id], {
      queryParams: { marker: 'autoreminder', bookableId: this.draft.id() },
    });
  }

  /**
   * Passes no id: the request isn't limited to this bookable. feedback.saved takes a promise, so
   * firstValueFrom turns the first value of the stream into one, and an error into a rejection.
   */
  protected async forceUpdate() {
    const sure = await this.overlays.confirm(
      'Force update',
      'These updates happen once per 24 hour period on your server to keep bookable items up to date with rules. Force update is available ' +
        'here for testing purposes.',
      'Force',
    );
    if (sure) await this.feedback.saved(firstValueFrom(this.payments.updateBookables()));
  }
}
