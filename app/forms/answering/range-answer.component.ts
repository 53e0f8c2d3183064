/*
 * Lets a number be chosen on a slider whose ends and step come from the field by way of `rangeOf`.
 * The slider answers while it is being moved, and both it and the number beside it read the
 * field's value. Without an answer the knob stands at the minimum, or at 0, but the number is a
 * dash, which tells an untouched slider from a chosen minimum.
 */
import { Component, computed, inject } from '@angular/core';
import { IonRange } from '@ionic/angular/ion-range';
import { rangeOf } from '#domain/forms/fields';
import { Question } from './question';

@Component({
  selector: 'app-range-answer',
  imports: [IonRange],
  template: `
    @let scale = this.scale();
    <ion-range
      snaps
      [ticks]="false"
      [attr.aria-label]="question.item().name"
      [min]="scale.min ?? 0"
      [max]="scale.max ?? 10"
      [step]="scale.step ?? 1"
      [value]="$any(question.item().value) ?? scale.min ?? 0"
      (ionInput)="question.answer($event.detail.value)"
    >
      <span slot="start">{{ scale.min }}</span>
      <span slot="end">{{ scale.max }}</span>
    </ion-range>
    <output>{{ question.item().value ?? '–' }}</output>
  `,
  styles: `
    :host {
      display: flex;
      align-items: center;
      gap: var(--space-12);
    }
    ion-range {
      padding-inline: var(--space-12);
    }
    output {
      min-width: 2rem;
      font-weight: 600;
      text-align: end;
    }
  `,
})
export class RangeAnswerComponent {
  protected readonly question = inject(Question);
  protected readonly scale = computed(() => rangeOf(this.question.item()));
}
