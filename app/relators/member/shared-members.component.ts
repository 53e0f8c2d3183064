/*
 * Shows the people on one permission level of a shared record and lets those with the rights add
 * or remove them. The choice field sets `memberMode`, from which the level, its people and the
 * rights to change them are derived. Kind, record and rights all come from the `its` input, so
 * this component reads nothing from the database itself. Adding goes by email address through the
 * cloud API, while removing updates the record's document directly.
 */
import { Component, computed, inject, input, linkedSignal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { firstValueFrom } from 'rxjs';
import { arrayRemove } from '#domain/documents';
import { mayGive, mayTakeOff, peopleIn, returnPeakPermission } from '#domain/relators';
import { CloudApi } from '../../core/cloud-api';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { ChoiceFieldComponent } from '../../kit/choice-field.component';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';
import { RelatorHelpersService } from '../relator-helpers.service';
import { PeopleRowsComponent } from './people-rows.component';
import type { SharedRecord } from './shared-record';

/** Who shares a record, a level at a time. */
@Component({
  selector: 'app-shared-members',
  imports: [ChoiceFieldComponent, IonButton, IonIcon, PeopleRowsComponent],
  template: `
    <div class="list">
      <app-choice-field label="Members" [choices]="levels()" [disabled]="editing()" [(value)]="memberMode" />
    </div>
    <app-people-rows [people]="people()" [lineOf]="higher" [removes]="removes()" (removed)="deleteMember($event)" />
    @if (editing() && mayAdd()) {
      <ion-button expand="block" (click)="addUser()">
        <ion-icon slot="start" name="add-circle" aria-hidden="true" />
        Add
      </ion-button>
    }
    @if (its().rights()?.peak; as peak) {
      <p>You are a {{ peak.name }}</p>
    }
  `,
  styles: `
    p {
      color: var(--muted);
      text-align: center;
    }
  `,
})
export class SharedMembersComponent {
  private readonly cloud = inject(CloudApi);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly helpers = inject(RelatorHelpersService);
  private readonly overlays = inject(Overlays);

  readonly its = input.required<SharedRecord>();
  readonly editing = input.required<boolean>();

  private readonly relator = computed(() => this.its().relator()!);
  protected readonly levels = computed(() => this.relator().permissions.map(({ id, name }) => ({ value: id, label: name ?? '' })));
  /**
   * Keeps the chosen level when the kind's levels change, so long as its id is still among them.
   * With levels a and b and b chosen, renaming a leaves b chosen, whereas deleting b falls back to
   * a. With no levels at all it is null, and the list of people is then empty.
   */
  protected readonly memberMode = linkedSignal<{ value: string }[], unknown>({
    source: this.levels,
    computation: (levels, before) => (levels.find(({ value }) => value === before?.value) ?? levels[0])?.value ?? null,
  });
  private readonly level = computed(() => this.relator().permissions.find(({ id }) => id === this.memberMode()));
  protected readonly people = computed(() => (this.level() ? this.its().peopleOn(this.level()!.id) : []));
  /** Who is taken off this level alone goes on having all rights of a higher one. */
  protected readonly higher = (uid: string): string | null => {
    // Somebody on both the first and the third level gets "also" and the third one's name while
    // the first is shown. On the third level itself the peak is the level in view, so nothing is
    // found and the row has no such line.
    const peak = returnPeakPermission(uid, this.relator(), this.its().record()!);
    const level = this.relator().permissions.find(({ id }) => id === peak && id !== this.memberMode());
    return level?.name ? `also ${level.name}` : null;
  };
  /**
   * Rights are null until both kind and record are there, so the button stays away until then.
   */
  protected readonly mayAdd = computed(() => {
    const [level, rights] = [this.level(), this.its().rights()];
    return !!level && !!rights && mayGive(this.relator(), rights, level.id, this.helpers.viewer());
  });

  /**
   * Hands out a function that answers for one uid at a time. The computed makes a new one whenever
   * the kind, record, rights or viewer change, so the list gets a new input and asks again.
   */
  protected readonly removes = computed(() => {
    const [relator, record, rights, who] = [this.relator(), this.its().record(), this.its().rights(), this.helpers.viewer()];
    return (uid: string) => this.editing() && !!record && !!rights && mayTakeOff(relator, record, rights, uid, who);
  });

  protected async addUser(): Promise<void> {
    const { rid, riid } = this.its();
    // Held from before the dialog opens, so the person is added to the level that its header
    // named.
    const level = this.level()!;
    const { data, role } = await this.overlays.ask({
      header: `Add "${level.name}"`,
      message: `Enter the email address of another user to add them to this ${this.relator().name}.`,
      inputs: [{ name: 'email', type: 'email', placeholder: 'email' }],
      buttons: [
        { text: 'Cancel', role: 'cancel' },
        { text: 'OK', role: 'confirm' },
      ],
    });
    // A dialog that is dismissed may bring no data, and an address of nothing but spaces trims
    // down to nothing. Both end here without a request.
    const email = data?.values['email']?.trim();
    if (role !== 'confirm' || !email) return;
    let message = '';
    // The answer's text is stored in the same chain that `saved` waits for, so it is filled in by
    // the time the toast reads it.
    const asked = firstValueFrom(this.cloud.post<{ message: string }>('relators/members/add', { rid, riid, level: level.id, email }));
    if (await this.feedback.saved(asked.then((answer) => (message = answer.message)))) await this.feedback.presentToast(message, 1300);
  }

  /** Whether nobody else has as many rights: who has gone can't come back by themselves. */
  private isLastKeeper(uid: string): boolean {
    // Levels ascend in power, so `findLast` gives the highest one that anybody is on. If the top
    // level holds only u1 and the one below holds u1 and u2, taking u1 off the top is the
    // last-keeper case, but taking u2 off the lower one isn't. If the top level is empty, the next
    // one down with people on it counts as the highest.
    const record = this.its().record()!;
    const highest = this.relator().permissions.findLast(({ id }) => peopleIn(record[id]).length);
    return highest?.id === this.level()!.id && peopleIn(record[highest.id]).every((one) => one === uid);
  }

  protected async deleteMember(uid: string): Promise<void> {
    const { name } = this.level()!;
    const question = `Nobody else is “${name}” here. Without one, only staff can make somebody “${name}” again.`;
    if (this.isLastKeeper(uid) && !(await this.overlays.confirm('Remove', question, 'Remove'))) return;
    // Only this level's list is touched, so the person stays on any other level they hold.
    const removed = this.database.doc(this.its().path).update([[[this.level()!.id], arrayRemove(uid)]]);
    if (await this.feedback.saved(removed)) await this.feedback.presentToast('Deleted user', 1300);
  }
}
