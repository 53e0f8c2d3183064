/*
 * Lists who is assigned to an object, by type, and lets those with the right to do so change it.
 * Edits go into `changes`, a signal handed in by whoever opens the modal, as true or false for
 * each person. What is shown and what is saved both come from laying these over the stored lists,
 * so nothing reaches the database before Save. The modal closes itself once the object is gone or
 * may no longer be read.
 */
import { Component, type Signal, type WritableSignal, computed, effect, inject, input, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import type { FormObjectRecord } from '#domain/forms/form';
import { type RelatorAssignment, assigneesField, peopleIn } from '#domain/relators';
import { nameOf } from '#domain/user-records';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { ChoiceSheetModal } from '../../kit/choice-sheet.modal';
import { EmptyComponent } from '../../kit/empty.component';
import { ModalHeaderComponent } from '../../kit/modal-header.component';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';
import { PeopleRowsComponent } from './people-rows.component';
import type { SharedRecord } from './shared-record';

/** By the field of each type: whom somebody has added (true) or taken off. */
export type Assigned = Readonly<Record<string, Readonly<Record<string, boolean>>>>;

/**
 * These two are made once. The template calls `removesFrom` whenever it is checked, and a new
 * function each time would count as a changed input of the rows.
 */
const everybody = () => true;
const nobody = () => false;

/** Who has to do with an object, and in which way. */
@Component({
  selector: 'app-assignments',
  imports: [EmptyComponent, IonButton, IonContent, IonIcon, ModalHeaderComponent, PeopleRowsComponent],
  template: `
    <app-modal-header heading="Assignments">
      @if (isChanged()) {
        <ion-button end strong (click)="saveAssignments()">Save</ion-button>
      } @else if (mayEdit()) {
        <ion-button end (click)="editing.set(!editing())">{{ editing() ? 'Done' : 'Edit' }}</ion-button>
      }
    </app-modal-header>
    <ion-content>
      <div class="page form">
        @for (type of types(); track type.id) {
          <header>
            @if (type.icon) {
              <ion-icon [name]="type.icon" aria-hidden="true" />
            }
            <h2 class="section">{{ type.name }}</h2>
            @if (editing() && !type.noManualManagement && its().may('assignments', 'c')) {
              <ion-button fill="clear" [attr.aria-label]="'Add ' + type.name" (click)="presentPopover(type)">
                <ion-icon slot="icon-only" name="add-circle" aria-hidden="true" />
              </ion-button>
            }
          </header>
          <app-people-rows [people]="assigned(type)" [removes]="removesFrom(type)" (removed)="assign(type, $event, false)" />
        } @empty {
          <app-empty icon="people-outline" />
        }
      </div>
    </ion-content>
  `,
  styles: `
    header {
      display: flex;
      align-items: center;
      gap: var(--space-8);
      min-height: 44px;
      margin-top: var(--space-16);
    }
    h2 {
      flex: 1;
      margin: 0;
    }
  `,
})
export class AssignmentsModal {
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly overlays = inject(Overlays);

  readonly its = input.required<SharedRecord>();
  /**
   * A signal inside an input, hence the double call `object()()`: the first gets the signal, the
   * second the record. Null and undefined both count as gone.
   */
  readonly object = input.required<Signal<FormObjectRecord | null | undefined>>();
  readonly path = input.required<string>();
  /**
   * Belongs to whoever opened the modal, so edits that weren't saved live outside of it.
   */
  readonly changes = input.required<WritableSignal<Assigned>>();

  protected readonly editing = signal(false);
  protected readonly types = computed(() => this.its().relator()?.assignments ?? []);
  /**
   * Takes at least one type that is managed by hand, and the right to add or to take off; either
   * will do.
   */
  protected readonly mayEdit = computed(
    () =>
      this.types().some(({ noManualManagement }) => !noManualManagement) &&
      (this.its().may('assignments', 'c') || this.its().may('assignments', 'd')),
  );
  /**
   * Compares results, not clicks. With a and b stored, taking off a gives "b" against "a,b", and
   * Save appears; adding a again puts it back in its old place, and Save goes.
   */
  protected readonly isChanged = computed(() => this.types().some((type) => this.uidsOf(type).join() !== this.storedOf(type).join()));

  /** Whoever has lost their level, or whose object is gone, has nothing more to see here. */
  private readonly isOver = computed(() => !this.its().may('assignments', 'r') || !this.object()());

  constructor() {
    // While a sheet is open over the modal, this closes the sheet. `presentPopover` then closes
    // the modal itself.
    effect(() => {
      if (this.isOver()) void this.overlays.closeModal();
    });
  }

  /**
   * An arrow function, so that `saveAssignments` can pass it on without losing `this`.
   */
  private readonly storedOf = (type: RelatorAssignment) => peopleIn(this.object()()?.[assigneesField(type)]);

  /**
   * The stored people without those taken off, in their old order, then the added ones. Stored a
   * and b with changes a: false, b: true, c: true gives b and c; b isn't listed twice.
   */
  private uidsOf(type: RelatorAssignment): string[] {
    const [stored, changes] = [this.storedOf(type), this.changes()()[assigneesField(type)] ?? {}];
    const added = Object.keys(changes).filter((uid) => changes[uid] && !stored.includes(uid));
    return [...stored.filter((uid) => changes[uid] !== false), ...added];
  }

  /** Whoever no longer shares the record isn't shown. */
  protected assigned(type: RelatorAssignment) {
    // Hides people from view only. Their uids stay in `uidsOf`, so saving doesn't take them off.
    const uids = this.uidsOf(type);
    return this.its()
      .everybody()
      .filter(({ uid }) => uids.includes(uid));
  }

  protected readonly removesFrom = ({ noManualManagement }: RelatorAssignment) =>
    this.editing() && !noManualManagement && this.its().may('assignments', 'd') ? everybody : nobody;

  protected assign(type: RelatorAssignment, uid: string, isAssigned: boolean): void {
    const field = assigneesField(type);
    // Copies both levels, since a signal tells its readers of a new object, not of one changed in
    // place. Taking off somebody who was only just added leaves a false behind, which has no
    // effect on the list.
    this.changes().update((changes) => ({ ...changes, [field]: { ...changes[field], [uid]: isAssigned } }));
  }

  protected async presentPopover(type: RelatorAssignment): Promise<void> {
    // Whoever is assigned when the sheet opens is left out for as long as it is open, while the
    // people to choose from are read anew at each call.
    const uids = this.uidsOf(type);
    // Their names may still be on the way
    const others = () =>
      this.its()
        .everybody()
        .filter(({ uid }) => !uids.includes(uid))
        .map((person) => ({ value: person.uid, label: nameOf(person) }));
    // Stays null if the sheet is closed without a choice, and then nobody is assigned.
    const chosen = signal<unknown>(null);
    await this.overlays.openSheet(ChoiceSheetModal, {
      heading: type.name ?? '',
      choices: others,
      chosen,
    });
    // What has closed was the sheet above
    if (this.isOver()) await this.overlays.closeModal();
    else if (chosen()) this.assign(type, chosen() as string, true);
  }

  protected async saveAssignments(): Promise<void> {
    // Makes one object with the list of each type under its field. Used for both the stored state
    // and the new one, so the two have the same fields, changed or not.
    const lists = (of: (type: RelatorAssignment) => string[]) =>
      Object.fromEntries(this.types().map((type) => [assigneesField(type), of(type)]));
    const now = { ...lists((type) => this.uidsOf(type)), id: this.object()()!.id };
    const changed = this.database.doc(this.path()).edit(lists(this.storedOf), now);
    // If saving fails, the changes and the editing mode stay as they are, and Save can be pressed
    // again.
    if (!(await this.feedback.saved(changed))) return;
    // Cleared only after saving, as from here on the stored lists speak for themselves.
    this.changes().set({});
    this.editing.set(false);
    await this.feedback.presentToast('Saved', 3000);
  }
}
