/*
 * Shows a group of nested answers as one button with a summary, and opens the dialog that edits
 * them. The dialog gets the present value, and its result replaces the whole answer, but only
 * under the role "save".
 */
import { Component, computed, inject } from '@angular/core';
import type { Data } from '#domain/documents';
import { Overlays } from '../../platform/overlays/overlays.service';
import { ChosenButtonComponent } from './chosen-button.component';
import { openObjects } from './open-objects';
import { Question } from './question';
import { summaries } from './summaries';

/** Fields inside the field, which another form asks. */
@Component({
  selector: 'app-dictionary-answer',
  imports: [ChosenButtonComponent],
  template: ` <app-chosen-button icon="options" placeholder="fill in" [chosen]="summary()" (press)="objectManager()" /> `,
})
export class DictionaryAnswerComponent {
  private readonly overlays = inject(Overlays);
  protected readonly question = inject(Question);

  private readonly summaryOf = summaries(this.question);

  private readonly value = computed(() => this.question.item().value as Data | null);
  /**
   * "Ann" and "Home" become "Ann, Home"; a value without either reads "filled in", and null gives
   * the placeholder. summaryOf is called for null too, so it has to cope with that.
   */
  protected readonly summary = computed(() => {
    const { heading, subheading } = this.summaryOf(this.value());
    return this.value() ? [heading, subheading].filter(Boolean).join(', ') || 'filled in' : '';
  });

  protected async objectManager() {
    const { data, role } = await openObjects(this.overlays, this.question, this.value());
    if (role === 'save') this.question.answer(data);
  }
}
