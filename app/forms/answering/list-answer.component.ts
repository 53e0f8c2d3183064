/*
 * Answers a question with a list of dictionaries, each filled in through a dialog of its own. The
 * list is read from the question and never kept here: adding, editing, deleting and moving each
 * build a new array and hand it to the question, and the rows follow from that. The role with
 * which the dialog closes decides what happens to the list.
 */
import { Component, computed, inject, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import type { Data } from '#domain/documents';
import { ListRowComponent } from '../../kit/list-row.component';
import { ReorderListComponent, moved } from '../../kit/reorder-list.component';
import { Overlays } from '../../platform/overlays/overlays.service';
import { openObjects } from './open-objects';
import { Question } from './question';
import { summaries } from './summaries';

/** Any number of things, each asked by another form. */
@Component({
  selector: 'app-list-answer',
  imports: [IonButton, IonIcon, ListRowComponent, ReorderListComponent],
  template: `
    @let name = question.item().name ?? '';
    <app-reorder-list [what]="name" [items]="value()" [active]="canReorderArray()" (move)="question.answer(moved(value(), $event))">
      <ng-template let-element let-index="index">
        @let its = summaryOf(element);
        <app-list-row opens [heading]="its.heading || name + ' ' + (index + 1)" [line]="its.subheading" (press)="edit(index)" />
      </ng-template>
    </app-reorder-list>
    <div class="buttons">
      <ion-button fill="outline" (click)="add()">
        <ion-icon slot="start" name="add-circle" aria-hidden="true" />
        Add
      </ion-button>
      @if (value().length > 1) {
        <ion-button
          fill="clear"
          color="medium"
          aria-label="Reorder"
          [attr.aria-pressed]="canReorderArray()"
          (click)="canReorderArray.set(!canReorderArray())"
        >
          <ion-icon slot="icon-only" [name]="canReorderArray() ? 'close' : 'reorder-three'" aria-hidden="true" />
        </ion-button>
      }
    </div>
  `,
  styles: `
    app-reorder-list {
      margin-inline: calc(-1 * var(--space-16));
      text-align: start;
    }
    .buttons {
      display: flex;
      justify-content: var(--answers-stand);
    }
  `,
})
export class ListAnswerComponent {
  private readonly overlays = inject(Overlays);
  protected readonly question = inject(Question);
  protected readonly moved = moved;
  /**
   * This reads the question field, so it has to stay below it: class fields are set in the order
   * they are written.
   */
  protected readonly summaryOf = summaries(this.question);

  /**
   * An unanswered field holds null. The empty list in its place lets the template and the methods
   * below count, spread and index without a check.
   */
  protected readonly value = computed(() => (this.question.item().value as Data[] | null) ?? []);
  protected readonly canReorderArray = signal(false);

  /**
   * Null tells the dialog that there is nothing to edit yet. Any role but "save" leaves the list
   * alone.
   */
  protected async add() {
    const { data, role } = await openObjects(this.overlays, this.question, null);
    if (role === 'save' && data) this.question.answer([...this.value(), data]);
  }

  /**
   * Both calls copy the list. With [a, b, c] and index 1, deleting gives [a, c], and saving d
   * gives [a, d, c]. Deleting the last element hands over an empty list and not null.
   */
  protected async edit(index: number) {
    const { data, role } = await openObjects(this.overlays, this.question, this.value()[index], true);
    if (role === 'delete') this.question.answer(this.value().toSpliced(index, 1));
    if (role === 'save' && data) this.question.answer(this.value().with(index, data));
  }
}
