/*
 * Lists users from the database and leads to a page for each. Typed details collect in `typed`;
 * after a pause, Enter or a completed email, `search` hands them to `asked`, from which `found`
 * builds its query. A chosen team or member takes precedence over the text and has a limit of its
 * own. `users` adds `orWhoBeginsWith` to `found`, and the template draws the list, the progress
 * bar and the paging from it. Opening the page also sets the count of new customers back to zero.
 */
import { Component, computed, inject, signal } from '@angular/core';
import { Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonInput } from '@ionic/angular/ion-input';
import { IonProgressBar } from '@ionic/angular/ion-progress-bar';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { whoIs } from '#domain/people-search';
import { type UserRecord, contactOf, nameOf } from '#domain/user-records';
import { EmailEndingsComponent } from '../accounts/email-endings.component';
import { fitting, orWhoBeginsWith } from '../accounts/people-sought';
import { live } from '../core/live';
import { StaffDisplayService } from '../core/staff-display.service';
import { ChoiceFieldComponent } from '../kit/choice-field.component';
import { ColumnNamesComponent } from '../kit/column-names.component';
import type { Help } from '../kit/editor-help.modal';
import { MemberListComponent, type MemberRow } from '../kit/page/member-list.component';
import { StaffPageComponent } from '../kit/staff-page.component';
import { DATABASE } from '../platform/hosts';
import { staffChoice } from './staff-choice';

const help: Help = {
  paragraphs: [
    'Welcome to the users manager',
    'The users manager allows you to manually add users or review existing accounts and segments. Whoever signs up joins the list by themselves; you can add others with the :add-circle: button.',
    "To search for a user, enter any of their details into the designated search bar. Half a name is enough; numbers and addresses have to be whole. Accents and blanks don't matter. Tap a user to open all that you can see and do for them.",
    'To check user segments, click on the :people: icon.',
    'If you have any questions, press the button below to watch extensive video lessons on users.',
  ],
  lessons: 'users',
};

/** How long somebody stops typing before the app searches, unless they press Enter. */
const pause = 1000;
/**
 * The limit starts at 50 and moves by this much, so downwards it goes 50, 30, 10. At 10 it is no
 * longer above the step and "Show less" is disabled; one more step would ask for -10.
 */
const step = 20;

const fields = [
  { name: 'firstName', placeholder: 'first', type: 'text' },
  { name: 'lastName', placeholder: 'last', type: 'text' },
  { name: 'phone', placeholder: 'phone', type: 'tel' },
  { name: 'email', placeholder: 'email', type: 'email' },
] as const;
/**
 * Derived from the list, so a field added there must also get a start value in `typed`, or the
 * code doesn't compile.
 */
type Field = (typeof fields)[number]['name'];

/** Everybody whom the business knows, the newest first, and the way to any of them. */
@Component({
  selector: 'users-manager',
  imports: [
    ChoiceFieldComponent,
    IonButton,
    ColumnNamesComponent,
    EmailEndingsComponent,
    IonIcon,
    IonInput,
    IonProgressBar,
    IonToolbar,
    MemberListComponent,
    StaffPageComponent,
  ],
  template: `
    <app-staff-page class="grid columns" heading="Users" badge="Manager" backTo="/controls" [help]="help">
      <ion-button actions fill="clear" aria-label="Segments" (click)="router.navigateByUrl('/segment-viewer')">
        <ion-icon slot="icon-only" name="people" aria-hidden="true" />
      </ion-button>
      <ion-button actions fill="clear" aria-label="Add users" (click)="router.navigateByUrl('/controls/users/import')">
        <ion-icon slot="icon-only" name="add-circle" aria-hidden="true" />
      </ion-button>
      <ion-toolbar ngProjectAs="[top]">
        <div class="search" role="search">
          @for (field of fields; track field.name) {
            <ion-input
              class="boxed"
              enterkeyhint="search"
              [type]="field.type"
              [placeholder]="field.placeholder"
              [aria-label]="field.placeholder"
              [value]="typed()[field.name]"
              (ionInput)="type(field.name, $event.detail.value ?? '')"
              (ionChange)="search()"
            />
          }
        </div>
        <app-email-endings [email]="typed().email" (completed)="complete($event)" />
        @if (users.loading() && users().length) {
          <ion-progress-bar type="indeterminate" aria-label="Searching" />
        }
      </ion-toolbar>
      @if (staff.teams().length) {
        <div class="list">
          <div>
            <app-choice-field
              label="Responsible team"
              [choices]="staff.teamChoices"
              [value]="team()"
              (valueChange)="onTeamMemberChange($any($event))"
            />
          </div>
          @if (team()) {
            <div><app-choice-field label="Responsible member" [choices]="staff.peopleChoices" [(value)]="member" /></div>
          }
        </div>
      }
      @if (users().length) {
        <app-column-names [of]="['Name', 'Contact']" />
      }
      <app-member-list
        [of]="users"
        [row]="row"
        [shows]="all"
        [none]="team() ? undefined : 'Numbers and addresses have to be whole.'"
        [limit]="team() ? limitOwned() : undefined"
        (limitChange)="limitOwned.set($event!)"
      />
      @if (!users.loading()) {
        @if (!team() && totalNumber() === limitCurrent()) {
          <div class="paging">
            <ion-button size="small" fill="outline" [disabled]="limitCurrent() <= step" (click)="changeLimit(-step)">
              <ion-icon slot="start" name="remove" aria-hidden="true" />Show less
            </ion-button>
            <ion-button size="small" fill="outline" (click)="changeLimit(step)">
              <ion-icon slot="start" name="add" aria-hidden="true" />Show more
            </ion-button>
          </div>
        } @else if (totalNumber() < limitCurrent() && limitCurrent() > step) {
          <p class="paging muted">Showing all ({{ totalNumber() }})</p>
        }
      }
    </app-staff-page>
  `,
  styleUrl: './users-manager.page.css',
})
export class UsersManager {
  private readonly database = inject(DATABASE);
  private readonly display = inject(StaffDisplayService);
  protected readonly router = inject(Router);
  /**
   * The template reaches members of the class but not constants of the module, so these three are
   * repeated here.
   */
  protected readonly help = help;
  protected readonly fields = fields;
  protected readonly step = step;

  /**
   * Each input makes a new object instead of changing the old one, because `search` compares
   * objects. `asked` starts with the same object, so nothing is searched before somebody types.
   */
  protected readonly typed = signal<Record<Field, string>>({ firstName: '', lastName: '', phone: '', email: '' });
  /** What is searched for. */
  private readonly asked = signal(this.typed());
  private waiting?: ReturnType<typeof setTimeout>;

  protected readonly team = signal<string | null>(null);
  protected readonly member = signal<unknown>(null);
  protected readonly staff = staffChoice({ team: this.team });

  protected readonly limitCurrent = signal(50);
  /** All whom somebody looks after are listed, as far as people scroll. */
  protected readonly limitOwned = signal(100);
  /**
   * The member is tested before the team, because the field for members appears once a team is
   * chosen, and the narrower choice wins. The text counts when neither is set. If it yields no
   * conditions, everybody is listed by `signedUp`, the newest first.
   */
  private readonly found = live(() => {
    const all = this.database.collection<UserRecord>('users');
    if (this.member()) return all.where('staffOwnerId', '==', this.member()).limit(this.limitOwned());
    if (this.team()) return all.where('teamOwnerId', '==', this.team()).limit(this.limitOwned());
    const users = all.limit(this.limitCurrent());
    const conditions = whoIs(this.asked());
    return conditions.length ? fitting(users, conditions) : users.orderBy('signedUp', 'desc');
  }, []);
  /**
   * While a team is chosen, null takes the place of the text, so that an earlier search has no
   * part in the team's list.
   */
  protected readonly users = orWhoBeginsWith(
    this.found,
    computed(() => (this.team() ? null : this.asked())),
    this.limitCurrent,
  );
  /**
   * As many users as the limit allows suggests that there are more, so 50 of 50 brings the paging
   * buttons, while 37 of 50 brings "Showing all (37)".
   */
  protected readonly totalNumber = computed(() => this.users().length);

  /**
   * The query has already chosen who is listed, so no row is held back.
   */
  protected readonly all = () => true;
  protected readonly row = (user: UserRecord): MemberRow => ({
    heading: nameOf(user),
    line: contactOf(user),
    image: user.photo,
    icon: 'person',
    link: `/controls/users/${user.uid}`,
  });

  constructor() {
    this.checkSetupMarkDone();
  }

  protected type(field: Field, text: string) {
    this.typed.update((typed) => ({ ...typed, [field]: text }));
    // Each key restarts the wait: three letters typed 300 ms apart lead to one search, 1600 ms
    // after the first.
    clearTimeout(this.waiting);
    this.waiting = setTimeout(() => this.search(), pause);
  }

  protected search() {
    clearTimeout(this.waiting);
    // Compares objects, not texts. After a search both signals hold the same one, so a further
    // change event without new input ends here. A letter typed and deleted again still counts as
    // new.
    if (this.asked() === this.typed()) return;
    // `found` prefers team and member to the text, so they have to be cleared for the search to
    // show.
    this.onTeamMemberChange(null);
    this.asked.set(this.typed());
  }

  protected onTeamMemberChange(team: string | null) {
    this.team.set(team);
    // The member was chosen within the previous team and, left in place, would still decide the
    // query.
    this.member.set(null);
  }

  protected complete(email: string) {
    this.type('email', email);
    // An address ending in a dot, such as "anna@example.", is unfinished: the timer that `type`
    // has just started is stopped, and the search waits for more input or Enter.
    if (email.endsWith('.')) clearTimeout(this.waiting);
    else this.search();
  }

  /**
   * Sets no lower bound itself; the disabled button in the template keeps the limit at 10 or more.
   */
  protected changeLimit(by: number) {
    this.limitCurrent.update((limit) => limit + by);
  }

  /** Staff have seen who is new. */
  private checkSetupMarkDone() {
    // A missing record or counter counts as 0, and then nothing is written.
    if (!((this.display.staffDisplay()?.['newCustomers'] ?? 0) > 0)) return;
    const record = this.database.doc(`staffDisplay/${this.display.activeLocationStaffDisplay()}`);
    record.update({ newCustomers: 0 }).catch((error: unknown) => console.error(error));
  }
}
