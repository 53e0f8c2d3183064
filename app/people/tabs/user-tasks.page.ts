/*
 * Lists a member's tasks and opens the shared editor for a new one or for one that is pressed. The
 * address can name a task too: its id waits until the live list contains it, and an effect then
 * opens the editor once. The row of that task stays marked after that, because the mark follows
 * the address and not the waiting id.
 */
import { Component, effect, inject, linkedSignal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { dateText } from '#domain/dates';
import type { StaffTaskRecord } from '#domain/staff-tasks';
import { live } from '../../core/live';
import type { MemberRow } from '../../kit/page/member-list.component';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';
import { memberOfPage } from '../member-of-page';
import { TaskCrudModal, taskSheet } from '../tasks/task-crud.modal';
import { UserTabComponent } from '../user-tab.component';

/** What staff have to do about a member. The board of all tasks opens one of them by `?taskId=`. */
@Component({
  selector: 'user-task',
  imports: [IonButton, IonIcon, UserTabComponent],
  template: `
    <app-user-tab heading="Tasks" none="What there is to do for this member appears here." [member]="member" [of]="tasks" [row]="row">
      <ion-button actions aria-label="Add" (click)="addTask()">
        <ion-icon slot="icon-only" name="add-circle" aria-hidden="true" />
      </ion-button>
    </app-user-tab>
  `,
})
export class UserTaskPage {
  private readonly database = inject(DATABASE);
  private readonly overlays = inject(Overlays);

  protected readonly member = memberOfPage();
  /**
   * Read afresh at each call, so the mark in `row` and the waiting id follow a new `taskId`
   * without the page being made anew.
   */
  private readonly focusTaskId = () => this.member.query.get('taskId');
  /** Until its editor opens, each time that somebody comes from the board, also to a page that lay beneath it. */
  private readonly unopened = linkedSignal(this.focusTaskId);
  /** Those without a time come last. */
  protected readonly tasks = live(() =>
    this.database.collection<StaffTaskRecord>(`users/${this.member.uid}/staffTasks`).orderBy('dueTime', 'desc'),
  );
  protected readonly row = (task: StaffTaskRecord): MemberRow => ({
    heading: task.name || 'Task',
    line: task.dueTime && `(${dateText(task.dueTime)})`,
    icon: task.complete ? 'checkmark-circle' : 'radio-button-off',
    mark: task.archived ? { icon: 'archive', label: 'Archived' } : null,
    look: task.id === this.focusTaskId() ? 'chosen' : null,
    press: () => this.loadStaffTask(task),
  });

  constructor() {
    effect(() => {
      // While the list is loading or lacks the task, the id keeps waiting, and the effect runs
      // again when the list changes.
      const task = this.tasks()?.find(({ id }) => id === this.unopened());
      if (!task) return;
      // Has to be cleared before the editor opens. Otherwise the next change of the live list,
      // such as the one after saving this task, would open it again.
      this.unopened.set(null);
      void this.focus(task);
    });
  }

  private async focus(task: StaffTaskRecord) {
    // A modal that is open already stays on top, and the task isn't opened over it. Its id is used
    // up all the same.
    if (!(await this.overlays.topModal())) await this.loadStaffTask(task);
  }

  /**
   * `taskOnly` makes the editor show a task without a note; the mode is left at its default,
   * "add".
   */
  protected addTask() {
    return this.overlays.openModal(TaskCrudModal, { uid: this.member.uid, taskOnly: true }, taskSheet);
  }

  private loadStaffTask(task: StaffTaskRecord) {
    return this.overlays.openModal(TaskCrudModal, { uid: this.member.uid, taskOnly: true, mode: 'edit', task }, taskSheet);
  }
}
