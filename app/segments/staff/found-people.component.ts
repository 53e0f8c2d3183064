/*
 * Shows the people that a segment or an analysis has found and lets staff delete them all or give
 * them all an automation. Both actions ask first and then go through forEach, which answers with
 * those for whom the work failed. After deleting, the leftovers replace the list, so the next
 * press is for them alone. After adding an automation, those reached are noted on the device
 * instead, and the list stays as it was. Where subscribables are linked, each row also tells
 * whether its person has an active subscription to one of them.
 */
import { Component, computed, inject, input, model, signal } from '@angular/core';
import { Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonChip } from '@ionic/angular/ion-chip';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonLabel } from '@ionic/angular/ion-label';
import { firstValueFrom } from 'rxjs';
import type { Data } from '#domain/documents';
import { type UserRecord, nameOf } from '#domain/user-records';
import { AuthService } from '../../core/auth.service';
import { forEverybody } from '../../core/for-everybody';
import { leavingStaff } from '../../core/leaving-staff';
import { live } from '../../core/live';
import { PaymentService } from '../../core/payment.service';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { withPassword } from '../../core/with-password';
import { MemberListComponent, type MemberRow } from '../../kit/page/member-list.component';
import { deviceStore } from '../../platform/files/device-store';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';

/**
 * One start of an automation. Further tries keep the key and the time in at, which is that of the
 * first try in milliseconds, so trying again doesn't make the start last longer.
 */
interface Start {
  key: string;
  at: number;
  reached: string[];
}

/**
 * Starts of automations that didn't reach everybody, by the automation and whom staff had found. The next try is for the others alone, also
 * after the app was closed on the first. Later on staff mean everybody again.
 */
const unfinished = deviceStore<Start>('unfinished-starts');
/**
 * One day in milliseconds, 24 * 60 * 60,000 = 86,400,000. A start of that age or older isn't
 * continued.
 */
const goesOnFor = 24 * 60 * 60_000;

/** The people that staff have found, and what can be done with all of them at once. */
@Component({
  selector: 'app-found-people',
  imports: [IonButton, IonChip, IonIcon, IonLabel, MemberListComponent],
  template: `
    <div class="head">
      <h2 class="section">Users: {{ people().length }}</h2>
      @if (people().length) {
        <ion-button fill="clear" color="danger" aria-label="Delete users" (click)="deleteAll()">
          <ion-icon slot="icon-only" name="trash" aria-hidden="true" />
        </ion-button>
        <ion-button fill="clear" aria-label="Add processor" (click)="addProcessor()">
          <ion-icon slot="icon-only" name="hammer" aria-hidden="true" />
        </ion-button>
      }
    </div>
    <app-member-list [of]="shown" [row]="row" [shows]="all" [(limit)]="limit">
      <ng-template let-user>
        @if (linked().length) {
          @if (subscribableOf(user.uid); as subscribable) {
            <ion-chip
              ><ion-icon name="repeat" aria-hidden="true" /><ion-label>{{ subscribable.title }}</ion-label></ion-chip
            >
          } @else {
            <ion-icon class="alert" color="danger" name="alert-circle" aria-label="Not subscribed" />
          }
        }
      </ng-template>
    </app-member-list>
  `,
  styles: `
    .head {
      display: flex;
      align-items: center;
      min-height: 44px;
      margin-top: var(--space-12);
    }
    h2 {
      flex: 1;
      margin: 0;
    }
    .alert {
      font-size: var(--text-24);
    }
  `,
})
export class FoundPeopleComponent {
  private readonly auth = inject(AuthService);
  private readonly cloud = inject(PaymentService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly overlays = inject(Overlays);
  private readonly router = inject(Router);
  private readonly forEverybody = forEverybody();
  private readonly leavingStaff = leavingStaff();

  readonly people = model.required<readonly UserRecord[]>();
  /** The segment or the analysis that has found them. */
  readonly by = input.required<string>();
  /** What subscribers have to pay for to belong here. */
  readonly linked = input<readonly Data[]>([]);

  private readonly subscriptions = live(() => {
    const ids = this.linked().map(({ id }) => id as string);
    // With nothing linked there is nothing to look for, so no query is made, and the template
    // shows neither chips nor alerts.
    if (!ids.length) return null;
    return this.database.collection('subscriptions').where('status', '==', 'active').where('subscribableId', 'in', ids);
  }, []);
  /**
   * One entry for each person. Where somebody has several of the linked subscriptions, the last
   * one in the result wins, and the row shows that one alone.
   */
  private readonly subscribed = computed(() => new Map(this.subscriptions().map(({ uid, subscribableId }) => [uid, subscribableId])));
  /**
   * Undefined for people without an active subscription to anything linked, which is what makes
   * the template show the alert in place of the chip.
   */
  protected readonly subscribableOf = (uid: string) => this.linked().find(({ id }) => id === this.subscribed().get(uid));

  protected readonly limit = signal(100);
  /**
   * The list wants a source that can tell whether it is loading. These people are handed in ready,
   * so loading is false from the start. The limit is shared with the list in both directions: of
   * 250 people the first 100 are passed on until it is raised.
   */
  protected readonly shown = Object.assign(() => this.people().slice(0, this.limit()), { loading: () => false });
  protected readonly all = () => true;
  protected readonly row = (user: UserRecord): MemberRow => ({
    heading: nameOf(user),
    line: user.email,
    image: user.photo,
    icon: 'person',
    link: `/controls/users/${user.uid}`,
  });

  /**
   * The questions come in a fixed order: the confirmation with the number of accounts, then
   * mayDelete, then the password. A no to either of the first two ends it before any account is
   * touched.
   */
  protected async deleteAll() {
    const count = this.people().length;
    const accounts = count === 1 ? '1 account' : `${count} accounts`;
    const message = `${this.by()}: ${accounts}. This cannot be undone. Be very careful.`;
    if (!(await this.overlays.confirm('Delete users', message, `Delete ${accounts}`))) return;
    if (!(await this.leavingStaff.mayDelete(this.people()))) return;
    // Set anew by each run of deleting, so it tells who is left after the last run if there is
    // more than one.
    let left: UserRecord[] = [];
    const deleting = async (password?: string) =>
      (left = await this.forEach(this.people(), 'Not deleted', ({ uid }) => firstValueFrom(this.cloud.deleteUser(uid, password))));
    if (!(await withPassword(this.overlays, deleting, { covers: true }))) return;
    // As people is a model, whoever bound it gets the shortened list too. The page is left only
    // when nobody remains.
    if (left.length) this.people.set(left);
    else await this.router.navigateByUrl('/controls');
  }

  protected async addProcessor() {
    const processes = await this.database.collection('autoprocessors').get();
    if (!processes.length) return this.feedback.presentAlert('Add processor?', null, 'There is no process to add yet.');
    const { data, role } = await this.overlays.ask({
      header: 'Add processor?',
      message: 'Select a process to be added to all users in the group.',
      inputs: processes.map(({ id, name }) => ({ type: 'radio', label: name, value: id })),
      buttons: [
        { text: 'Cancel', role: 'cancel' },
        { text: 'Add', role: 'add' },
      ],
    });
    // Add without a choice finds no process and so ends just like Cancel.
    const process = processes.find(({ id }) => id === data?.values);
    if (role !== 'add' || !process) return;
    // The same automation for another segment or analysis is a start of its own, with its own key
    // and its own list of people reached.
    const start = `${process.id} ${this.by()}`;
    const before = await unfinished.get(start);
    // A start from 23 hours ago (82,800,000 ms) goes on with its key and its list. One from 24
    // hours ago is replaced by a new key and an empty list.
    const begun = before && Date.now() - before.at < goesOnFor ? before : { key: this.database.newId(), at: Date.now(), reached: [] };
    // Stored before the first request, so that a try that is cut short can still go on under the
    // same key.
    await unfinished.set(start, begun);
    const reached = new Set(begun.reached);
    const others = this.people().filter(({ uid }) => !reached.has(uid));
    const left = await this.forEach(others, 'Not added', async ({ uid }) => {
      await firstValueFrom(this.cloud.addAutoprocess(uid, process, begun.key));
      // Comes after the awaited request, so a person whose request fails isn't counted as reached
      // and is tried again.
      reached.add(uid);
    });
    if (left.length) return unfinished.set(start, { ...begun, reached: [...reached] });
    await unfinished.delete(start);
    await this.feedback.presentAlert('Added', '', 'Added process to all users in group');
  }

  /** Whoever deletes the own account can't do anything afterwards, so it comes last. */
  private async forEach(
    people: readonly UserRecord[],
    failed: string,
    work: (user: UserRecord) => Promise<unknown>,
  ): Promise<UserRecord[]> {
    // Gives 1 for the own account and 0 for the others, so sorting in ascending order puts it at
    // the end and leaves the others in their order. The sorted list is a copy, as the one in the
    // signal must not be changed in place.
    const isOwn = ({ uid }: UserRecord) => Number(uid === this.auth.uid());
    return this.forEverybody(
      people.toSorted((a, b) => isOwn(a) - isOwn(b)),
      failed,
      work,
    );
  }
}
