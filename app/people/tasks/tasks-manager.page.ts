/*
 * Shows the open tasks of all members in tabs: by day for the person signed in, for nobody or for
 * everyone, and as cards for teams and their staff. One query feeds it all; its records become
 * open tasks, which returnTasks narrows down by the current tab. The chosen team is shared state:
 * it selects the staff that are listed and the tasks that count for them. Completing a task writes
 * to its record, which then no longer matches the query.
 */
import { Component, computed, inject, signal } from '@angular/core';
import { Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItemOption } from '@ionic/angular/ion-item-option';
import { IonItemOptions } from '@ionic/angular/ion-item-options';
import { IonItemSliding } from '@ionic/angular/ion-item-sliding';
import type { StaffTaskRecord } from '#domain/staff-tasks';
import { nameOf } from '#domain/user-records';
import { CarouselComponent, sideBySide } from '../../content/carousel.component';
import { AuthService } from '../../core/auth.service';
import { everyMinute } from '../../core/clock';
import { live } from '../../core/live';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { windowWidth } from '../../core/window-width';
import type { Help } from '../../kit/editor-help.modal';
import { EmptyComponent } from '../../kit/empty.component';
import { ListRowComponent } from '../../kit/list-row.component';
import { StaffPageComponent } from '../../kit/staff-page.component';
import type { Tab } from '../../kit/tab-strip.component';
import { DATABASE } from '../../platform/hosts';
import { staffChoice } from '../staff-choice';
import { businessZone } from './business-zone';
import { type OpenTask, asOpenTasks, byDay } from './open-tasks';
import { TaskRowComponent } from './task-row.component';

/**
 * The names between colons are the icons of the tabs below, so an icon that changes there has to
 * change here too.
 */
const help: Help = {
  paragraphs: [
    'Welcome to the tasks manager',
    'The tasks manager displays information about the tasks created in your app.',
    'You can click on each tab to switch between each section.',
    'The :person: My tab is the section that shows all tasks assigned to you.',
    'The :close: Unassigned tab is the section that displays tasks not assigned to any user.',
    'The :checkmark-circle: All tab is the section that shows all tasks assigned to every user, as well as unassigned tasks.',
    'If you have any questions, click the button below to watch extensive video lessons on the tasks manager.',
  ],
  lessons: 'crm',
};

/** What staff have to do about all members. */
@Component({
  selector: 'tasks-manager',
  host: { '[class.grid]': "mode() === 'team'" },
  imports: [
    CarouselComponent,
    EmptyComponent,
    IonButton,
    IonIcon,
    IonItemOption,
    IonItemOptions,
    IonItemSliding,
    ListRowComponent,
    StaffPageComponent,
    TaskRowComponent,
  ],
  template: `
    <app-staff-page heading="Tasks" badge="Manager" backTo="/controls" [help]="help" [tabs]="tabs()" [(tab)]="mode">
      @if (mode() === 'team') {
        <app-carousel [slides]="staff.teams()" [perView]="perView()">
          <ng-template let-team>
            @let chosen = teamId() === team.id;
            <section class="card" [attr.aria-label]="team.name">
              <app-list-row
                opens
                class="capitalize"
                [class.chosen]="chosen"
                [detail]="false"
                [icon]="team.iconMember || 'people'"
                [heading]="team.name || 'unnamed'"
                (press)="teamId.set(team.id)"
              />
              @if (chosen) {
                @for (task of returnTeamsUnassignedTask(); track task.path) {
                  <app-task-row [task]="task" (press)="toUser(task)" />
                } @empty {
                  <p class="muted">No unassigned "{{ team.name }}" team tasks</p>
                }
              }
            </section>
          </ng-template>
        </app-carousel>
        @if (teamId()) {
          @if (staff.people().length) {
            <app-carousel [slides]="staff.people()" [perView]="perView()">
              <ng-template let-person>
                @let tasks = returnTasks(person.uid);
                <section class="card" [attr.aria-label]="person.email">
                  <app-list-row
                    opens
                    icon="person"
                    [detail]="false"
                    [image]="person.photo"
                    [heading]="nameOf(person)"
                    [line]="person.email"
                    [note]="'' + tasks.length"
                    (press)="toStaff(person.uid)"
                  />
                  @for (task of tasks; track task.path) {
                    <app-task-row distance [task]="task" (press)="toUser(task)" />
                  }
                </section>
              </ng-template>
            </app-carousel>
          } @else {
            <app-empty icon="people-outline" heading="No staff on this team" [loading]="staff.loading()" [failure]="staff.error()" />
          }
        }
      } @else {
        @for (day of days(); track day.heading) {
          <h2 class="section">{{ day.heading }}</h2>
          <div class="list">
            @for (task of day.tasks; track task.path) {
              <ion-item-sliding>
                <app-task-row [task]="task" (press)="toUser(task)">
                  <ion-button actions fill="clear" aria-label="Complete" (click)="complete(task)">
                    <ion-icon slot="icon-only" name="square-outline" aria-hidden="true" />
                  </ion-button>
                </app-task-row>
                <ion-item-options side="end">
                  <ion-item-option (click)="complete(task)">
                    <ion-icon slot="icon-only" name="square-outline" aria-label="Complete" />
                  </ion-item-option>
                </ion-item-options>
              </ion-item-sliding>
            }
          </div>
        } @empty {
          <app-empty
            icon="checkbox-outline"
            line="What there is to do for a member appears here. Add it on the member’s own page."
            [of]="open"
          />
        }
      }
    </app-staff-page>
  `,
  styles: `
    section {
      flex: 1;
      min-width: 0;
      margin: var(--space-8);
      padding: 0;
      overflow: hidden;
    }
    p {
      margin: 0;
      padding: var(--space-8) var(--space-16);
    }
    /* Whoever has no mouse swipes the row */
    @media (hover: none) {
      [actions] {
        display: none;
      }
    }
  `,
})
export class TasksManager {
  protected readonly nameOf = nameOf;
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly router = inject(Router);
  protected readonly help = help;

  /**
   * Bound both ways to the tabs of the page. The values are those in tabs, and undefined would
   * show every open task, since returnTasks treats it like 'all'.
   */
  protected readonly mode = signal<string | undefined>('my');
  /**
   * Null until the heading of a team is pressed, and until then no staff are shown. Nothing in
   * this class sets it back, so the choice outlasts a change of tab.
   */
  protected readonly teamId = signal<string | null>(null);
  /**
   * Gets the signal itself and not its value, so teamId has to be declared above: fields are set
   * up in the order they stand in.
   */
  protected readonly staff = staffChoice({ team: this.teamId });

  /**
   * A collection group takes in the staffTasks of every member at once. The tabs only filter this
   * result, so switching between them needs no query of its own.
   */
  protected readonly open = live(
    () => this.database.collectionGroup<StaffTaskRecord>('staffTasks').where('complete', '==', false).orderBy('dueTime'),
    [],
  );
  /**
   * Each open task keeps the path of its record, which complete and toUser rely on and which the
   * template tracks rows by.
   */
  private readonly tasks = computed(() => asOpenTasks(this.open(), this.database.pathOf));
  private readonly zone = businessZone();
  /**
   * Calls returnTasks without a uid, which fits every tab but the teams; there the template
   * doesn't read this. The clock is an input, so the headings can follow the time while the page
   * stays open.
   */
  protected readonly days = computed(() => byDay(this.returnTasks(), everyMinute(), this.zone()));
  /**
   * The values have to match the cases in returnTasks. Teams appears only once there is a team,
   * and the label of the third tab is shorter on a narrow window: 'None' at 499, 'Unassigned' at
   * 500.
   */
  protected readonly tabs = computed((): Tab[] => [
    { value: 'my', icon: 'person', label: 'My' },
    ...(this.staff.teams().length ? [{ value: 'team', icon: 'people', label: 'Teams' }] : []),
    { value: 'unassigned', icon: 'close', label: windowWidth() < 500 ? 'None' : 'Unassigned' },
    { value: 'all', icon: 'checkmark-circle', label: 'All' },
  ]);
  /**
   * The carousel of teams and the one of staff both take this value, so a change here affects the
   * two alike.
   */
  protected readonly perView = sideBySide([
    [1500, 2.8],
    [1200, 2.5],
    [640, 1.7],
    [480, 1.5],
    [320, 1.2],
  ]);

  /** What the tab shows; of the teams, what this member of the chosen one has to do for it. */
  protected returnTasks(staffUid?: string): OpenTask[] {
    // Reads the mode, the uid and the team as signals, so days and the template follow when one of
    // them changes.
    return this.tasks().filter(({ assignedToUid, teamId }) => {
      switch (this.mode()) {
        case 'my':
          return assignedToUid === this.auth.uid();
        case 'team':
          // Both have to match: with team A chosen, a task that this person has for team B is left
          // out and isn't counted in the note beside their name.
          return assignedToUid === staffUid && teamId === this.teamId();
        case 'unassigned':
          // An empty string counts as unassigned, just as null does.
          return !assignedToUid;
        default:
          // This is the 'all' tab, which has no case of its own.
          return true;
      }
    });
  }

  /**
   * Unlike the unassigned tab, this also asks for the chosen team. The template reads it only
   * below that team's heading, so the other cards stay closed.
   */
  protected readonly returnTeamsUnassignedTask = computed(() =>
    this.tasks().filter(({ assignedToUid, teamId }) => !assignedToUid && teamId === this.teamId()),
  );

  protected complete({ path }: OpenTask) {
    // Changes this one field and leaves the rest of the record alone. The promise goes to the
    // feedback service, so the write isn't left without someone to wait for it.
    return this.feedback.saved(this.database.doc(path).update({ complete: true }));
  }

  protected toUser({ id, path }: OpenTask) {
    // The second part of the path is the member's uid: users/u1/staffTasks/t1 leads to
    // /controls/users/u1/tasks?taskId=t1. This needs a path without a slash in front, which would
    // move every part along by one.
    return this.router.navigate(['/controls/users', path.split('/')[1], 'tasks'], { queryParams: { taskId: id } });
  }

  protected toStaff(uid: string) {
    // Staff have the same kind of page as members, so this is the route of toUser without its last
    // part.
    return this.router.navigate(['/controls/users', uid]);
  }
}
