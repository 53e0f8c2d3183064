/*
 * Asks for a date with wheels in place or with a button that opens a sheet. The wheels need both a
 * slide and a value; a slide without a value still gets the button, so that no day appears as if
 * it had been chosen. Both ways hand their result to the question.
 */
import { Component, computed, inject } from '@angular/core';
import { Overlays } from '../../platform/overlays/overlays.service';
import { ChosenButtonComponent } from './chosen-button.component';
import { DateWheelsComponent } from './date-wheels.component';
import { writtenDate } from '#domain/forms/presentation';
import { Question } from './question';

/** A day, a time, or both. On a slide there is room for the wheels themselves, which always show some day. */
@Component({
  selector: 'app-date-answer',
  imports: [ChosenButtonComponent, DateWheelsComponent],
  template: `
    @if (question.slide() && question.item().value) {
      @defer (on immediate) {
        <app-date-wheels
          usual="date-time"
          [item]="question.item()"
          [value]="$any(question.item().value)"
          (pick)="question.answer($event)"
        />
      }
    } @else {
      <app-chosen-button icon="calendar-outline" [chosen]="chosen()" (press)="open()" />
    }
  `,
})
export class DateAnswerComponent {
  private readonly overlays = inject(Overlays);
  protected readonly question = inject(Question);
  protected readonly chosen = computed(() => writtenDate(this.question.item()));

  protected async open() {
    // Imported on the first press, so the wheels aren't loaded before they are needed.
    const { DateModal } = await import('./date.modal');
    const { data, role } = await this.overlays.openSheet(DateModal, { item: this.question.item() });
    // Closing under another role leaves the answer alone.
    if (role === 'save') this.question.answer(data);
  }
}
