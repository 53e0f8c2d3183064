/*
 * Draws one open task as a pressable row with a priority flag, a due date, the member concerned
 * and a bar for its subtasks. Everything shown derives from the task input, and the row changes
 * nothing itself: a press goes out to the parent, which decides where it leads. Elements marked
 * actions are passed on into the inner list row.
 */
import { Component, booleanAttribute, computed, input, output } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonProgressBar } from '@ionic/angular/ion-progress-bar';
import { keptName } from '#domain/user-records';
import { everyMinute } from '../../core/clock';
import { ListRowComponent } from '../../kit/list-row.component';
import { businessZone } from './business-zone';
import { type OpenTask, returnSubtaskCompletion, returnTimeUntil } from './open-tasks';
import { returnPriorityColor } from './priority';
import { dayText } from './task-lists';

/** A task on the board: how urgent it is, until when, about whom, and how much of it is done. Buttons of its own are marked `actions`. */
@Component({
  selector: 'app-task-row',
  imports: [IonAvatar, IonIcon, IonProgressBar, ListRowComponent],
  template: `
    @let its = task();
    <app-list-row opens [detail]="false" [heading]="its.name || 'Task'" [line]="due()" (press)="press.emit()">
      <ion-icon
        slot="start"
        name="flag"
        role="img"
        [color]="returnPriorityColor(its.priority)"
        [attr.aria-label]="'Priority ' + its.priority"
      />
      @if (its.userName) {
        <p>
          <span>{{ keptName(its.userName) }}</span>
          @if (its.project) {
            <ion-icon name="list" role="img" aria-label="Project" />
          }
          @if (its.subtaskDerived) {
            <ion-icon name="checkmark-circle" role="img" aria-label="From a subtask" />
          }
        </p>
      }
      @if (its.userImage) {
        <ion-avatar slot="end"><img [src]="its.userImage" alt="" loading="lazy" /></ion-avatar>
      }
      <ng-content select="[actions]" ngProjectAs="[actions]" />
    </app-list-row>
    @if (done() > 0) {
      <ion-progress-bar aria-label="Subtasks that are complete" [value]="done()" />
    }
  `,
  styles: `
    :host {
      display: block;
      background: var(--surface);
    }
    ion-avatar {
      width: 32px;
      height: 32px;
    }
    p ion-icon {
      margin-inline-start: var(--space-4);
      vertical-align: text-bottom;
    }
  `,
})
export class TaskRowComponent {
  /**
   * A template reaches only members of its class, so imported functions it calls have to be held
   * here.
   */
  protected readonly keptName = keptName;
  protected readonly returnPriorityColor = returnPriorityColor;

  private readonly zone = businessZone();
  /**
   * The icons for a project and for a subtask stand in the member's paragraph, so a task without a
   * userName shows neither.
   */
  readonly task = input.required<OpenTask>();
  /** Where no heading says how far away it is. */
  readonly distance = input(false, { transform: booleanAttribute });
  readonly press = output();

  /**
   * The bar takes a fraction from 0 to 1, so half done has to arrive as 0.5. At 0 the template
   * leaves the bar out.
   */
  protected readonly done = computed(() => returnSubtaskCompletion(this.task()));
  protected readonly due = computed(() => {
    const { dueTime } = this.task();
    // Without a dueTime the row gets that empty value and no text. The clock and the zone are read
    // only where distance is set, so other rows don't depend on the minute.
    return dueTime && dayText(dueTime) + (this.distance() ? ` (${returnTimeUntil(dueTime, everyMinute(), this.zone())})` : '');
  });
}
