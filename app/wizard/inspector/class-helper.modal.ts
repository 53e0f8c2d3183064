/*
 * Shows the editor for a weekly class as an element modal and replaces two of its rows: startTime
 * gets chips for the hour and the minutes, days gets the weekdays field. Each row's template
 * receives its form field from the modal and binds it straight to the control, so no answer is
 * held here.
 */
import { Component, input } from '@angular/core';
import { FormField } from '@angular/forms/signals';
import type { BookableRule } from '#domain/bookables';
import { WeekdaysFieldComponent } from '../../bookings/staff/editor/weekdays-field.component';
import type { ElementDraft } from '../../kit/element-draft';
import { ElementModalComponent } from '../../kit/element-modal.component';
import { RowDirective } from '../../kit/field-rows.component';
import { StartTimeFieldComponent } from './start-time-field.component';

/** One weekly class of a business that is only beginning: what can be tapped needn't be typed. */
@Component({
  selector: 'app-wizard-inspector-helper',
  imports: [ElementModalComponent, FormField, RowDirective, StartTimeFieldComponent, WeekdaysFieldComponent],
  template: `
    <app-element-modal [element]="element()">
      <ng-template appRow="startTime" let-time><app-start-time-field [formField]="time" /></ng-template>
      <ng-template appRow="days" let-days><app-weekdays-field [formField]="days" /></ng-template>
    </app-element-modal>
  `,
  styles: `
    app-element-modal {
      display: contents;
    }
  `,
})
export class WizardInspectorHelperComponent {
  /**
   * Handed on to the modal as it is; this component neither reads nor writes the draft itself.
   */
  readonly element = input.required<ElementDraft<BookableRule>>();
}
