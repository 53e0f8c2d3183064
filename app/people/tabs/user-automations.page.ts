/*
 * Lists the reminders of one member and lets staff delete them, or add and remove whole
 * automations. The list passes through three stages: stored holds what the database has,
 * userReminders leaves out what is not to be seen here, and shown keeps what fits the chosen tab.
 * The empty state looks at the middle stage to tell a member without reminders from a tab without
 * any. Deleting goes straight to the database, while automations go through the payment service.
 */
import { Component, computed, inject, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonList } from '@ionic/angular/ion-list';
import { firstValueFrom } from 'rxjs';
import { dateText } from '#domain/dates';
import { type AutoprocessorRecord, autoprocessorsPath } from '#domain/automations';
import { type ReminderRecord, remindersPath } from '#domain/reminders';
import { rhythms } from '#domain/schedule';
import { live } from '../../core/live';
import { PaymentService } from '../../core/payment.service';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { EmptyComponent } from '../../kit/empty.component';
import { ListRowComponent } from '../../kit/list-row.component';
import type { Tab } from '../../kit/tab-strip.component';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';
import { memberOfPage } from '../member-of-page';
import { UserTabComponent } from '../user-tab.component';
import { AutomationsModal } from './automations.modal';

/**
 * The id tracks the rows and completes the path when a reminder is deleted.
 */
type Listed = ReminderRecord & { id: string };

/**
 * The values do more than mark a tab: "recurring" is compared in shown, and either value goes into
 * the address for adding and into the heading "No single ones". Renaming one affects all of these.
 */
const tabs: readonly Tab[] = [
  { value: 'single', label: 'Single' },
  { value: 'recurring', label: 'Recurring' },
];

/** Each has a flag in the record. */
const ways = [
  ['push', 'notifications', 'Push'],
  ['email', 'mail', 'Email'],
  ['sms', 'chatbubbles', 'Text'],
  ['webhook', 'code', 'Webhook'],
  ['task', 'checkbox', 'Task'],
  ['grouper', 'people', 'Segment'],
  ['adaptive', 'cog', 'Adaptive'],
] as const;

/** What happens by itself for one member: at a time, or again and again. */
@Component({
  selector: 'app-user-automations',
  imports: [EmptyComponent, IonButton, IonIcon, IonList, ListRowComponent, UserTabComponent],
  template: `
    <app-user-tab
      heading="Automations"
      [member]="member"
      [add]="member.path + '/addreminder?rid=add&type=' + showWorkers()"
      [tabs]="tabs"
      [(tab)]="showWorkers"
    >
      <ng-container ngProjectAs="[actions]">
        @if (autoprocessors().length) {
          <ion-button fill="clear" aria-label="Automations" (click)="chooseAutomation()">
            <ion-icon slot="icon-only" name="repeat" aria-hidden="true" />
          </ion-button>
        }
      </ng-container>
      @if (shown().length) {
        <ion-list>
          @for (reminder of shown(); track reminder.id) {
            <app-list-row [heading]="timeOf(reminder)" [line]="titleOf(reminder)">
              <div slot="start">
                @for (way of waysOf(reminder); track $index) {
                  <ion-icon color="primary" [name]="way.icon" [attr.aria-label]="way.label" />
                }
              </div>
              @if (reminder.message || reminder.taskText; as text) {
                <p>{{ text }}</p>
              }
              <p>
                {{ reminder.addedBy }} added
                @for (channel of reminder.adaptive ? reminder.adaptivePriorities : []; track channel) {
                  {{ $first ? '(' : '' }}<span [class.run]="channel === reminder.adaptiveModeRun">{{ $index + 1 }}: {{ channel }}</span
                  >{{ $last ? ')' : ', ' }}
                }
              </p>
              @if (reminder.reachedNobody) {
                <p class="missed">Reached nobody</p>
              }
              @if (reminder.archived && !reminder.reachedNobody) {
                <ion-icon slot="end" color="primary" name="checkmark" aria-label="Done" />
              } @else if (!reminder.archived) {
                <ion-button actions fill="clear" color="danger" aria-label="Delete" (click)="deleteReminder(reminder)">
                  <ion-icon slot="icon-only" name="trash" aria-hidden="true" />
                </ion-button>
              }
            </app-list-row>
          }
        </ion-list>
      } @else {
        <app-empty
          [of]="stored"
          icon="repeat"
          [heading]="userReminders().length ? 'No ' + showWorkers() + ' ones' : 'None'"
          line="What this member is told at a set time appears here."
        />
      }
    </app-user-tab>
  `,
  styles: `
    [slot='start'] {
      display: flex;
      flex-direction: column;
      gap: var(--space-4);
      font-size: var(--text-20);
    }
    .missed {
      color: var(--ion-color-danger);
    }
    .run {
      font-weight: 700;
    }
  `,
})
export class UserAutomationsPage {
  private readonly cloud = inject(PaymentService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly overlays = inject(Overlays);
  protected readonly member = memberOfPage();
  protected readonly tabs = tabs;

  /**
   * Holds the value of the chosen tab and is bound both ways to the strip. It also ends the
   * address for adding, as in "addreminder?rid=add&type=single".
   */
  protected readonly showWorkers = signal<string | undefined>('single');
  /**
   * These are the automations on offer, not those of this member. As long as there are none, the
   * button that opens the modal is not drawn.
   */
  protected readonly autoprocessors = live(() => this.database.collection<AutoprocessorRecord>(autoprocessorsPath), []);
  /**
   * The latest time comes first. The later stages only filter, so this order reaches the screen.
   */
  protected readonly stored = live(() => this.database.collection<Listed>(remindersPath(this.member.uid)).orderBy('time', 'desc'), []);
  /** Recurring notes are kept with them, and do nothing but leave notes. A step that staff have deleted does nothing at all. */
  protected readonly userReminders = computed(() =>
    this.stored().filter((one) => !one.noteTemplate && !one.endedWith && ways.some(([flag]) => one[flag])),
  );
  /**
   * Recurring takes a reminder with at least one rhythm, and any other tab value takes one with a
   * time. A reminder with both appears under both tabs. One with neither appears under none, yet
   * still counts in userReminders, so the empty heading then reads "No single ones" instead of
   * "None".
   */
  protected readonly shown = computed(() => {
    const isShown = this.showWorkers() === 'recurring' ? (one: Listed) => rhythms(one).length > 0 : ({ time }: Listed) => !!time;
    return this.userReminders().filter(isShown);
  });

  /**
   * Rhythms come before the date. Empty parts are dropped before joining, so a reminder with only
   * one of the two gets no stray space.
   */
  protected readonly timeOf = (reminder: Listed) => [...rhythms(reminder), dateText(reminder.time)].filter(Boolean).join(' ');
  /**
   * The operation shows only for a reminder with the grouper flag. With the operation "add" and
   * the title "Regulars" the line reads (add) "Regulars"; without the flag it is just "Regulars"
   * in quotes, and with neither it is empty.
   */
  protected readonly titleOf = ({ grouper, grouperOperation, title }: Listed) =>
    [grouper && `(${grouperOperation})`, title && `"${title}"`].filter(Boolean).join(' ');
  /**
   * The icons follow the order of ways, then comes one "repeat" for each rhythm. A reminder with
   * push, email and two rhythms gets four: notifications, mail, repeat, repeat. As an icon can
   * occur twice, the template tracks them by index.
   */
  protected readonly waysOf = (reminder: Listed) => [
    ...ways.filter(([flag]) => reminder[flag]).map(([, icon, label]) => ({ icon, label })),
    ...rhythms(reminder).map((label) => ({ icon: 'repeat', label })),
  ];

  protected async deleteReminder({ id }: Listed) {
    const path = `${remindersPath(this.member.uid)}/${id}`;
    // The delete is handed over as a function, so building the arguments does not start it yet.
    await this.feedback.deleted('Delete automation manually?', () => this.database.doc(path).delete());
  }

  /** What comes of it shows in the list. */
  protected async chooseAutomation() {
    const { uid } = this.member;
    // The modal gets the automations as they are at this moment, and later changes to the live
    // list do not reach it.
    const { data, role } = await this.overlays.openModal<AutomationsModal, AutoprocessorRecord>(AutomationsModal, {
      autoprocessors: this.autoprocessors(),
    });
    // Adding sends the whole record, removing only its id. The modal closes with an automation
    // whenever it gives one of these two roles, which is what data! relies on. firstValueFrom
    // turns the answer into a promise, and that rejects if the stream ends without a value.
    if (role === 'add') await this.feedback.saved(firstValueFrom(this.cloud.addAutoprocess(uid, data!)));
    if (role === 'remove') await this.feedback.saved(firstValueFrom(this.cloud.removeAutoprocess(uid, data!.id!)));
  }
}
