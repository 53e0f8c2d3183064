/*
 * Puts the weekday buttons into the shared element modal, in place of the row with the key days,
 * and binds them to that field of the form. Under them a status line tells staff how many classes
 * their choice leads to, and it follows each tick because it is computed from the draft's record.
 */
import { Component, computed, input } from '@angular/core';
import { FormField } from '@angular/forms/signals';
import type { BookableRule } from '#domain/bookables';
import type { ElementDraft } from '../../../kit/element-draft';
import { ElementModalComponent } from '../../../kit/element-modal.component';
import { RowDirective } from '../../../kit/field-rows.component';
import { WeekdaysFieldComponent } from './weekdays-field.component';

/** On which days and when a class takes place every week. */
@Component({
  selector: 'rule-crud',
  imports: [ElementModalComponent, FormField, RowDirective, WeekdaysFieldComponent],
  template: `
    <app-element-modal [element]="element()">
      <ng-template appRow="days" let-days>
        <app-weekdays-field [formField]="days" />
        <p class="muted" role="status">
          {{ number() ? number() + ' classes in the next 6 weeks. Further ones follow by themselves.' : 'Choose the days of the class.' }}
        </p>
      </ng-template>
    </app-element-modal>
  `,
  styles: `
    app-element-modal {
      display: contents;
    }
    p {
      margin: 0;
      padding: 0 var(--space-16) var(--space-12);
      font-size: var(--text-14);
    }
  `,
})
export class RuleCrudModal {
  readonly element = input.required<ElementDraft<BookableRule>>();
  /**
   * Reckoned from the ticks alone, without looking at real dates: two days ticked give 6 * 2 = 12.
   * With none it is 0, and the template asks for days instead.
   */
  protected readonly number = computed(
    () =>
      6 *
      this.element()
        .record()
        .days.filter(({ selected }) => selected).length,
  );
}
