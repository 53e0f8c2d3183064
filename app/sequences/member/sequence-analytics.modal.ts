/*
 * Sums up the runs that it is given, first in total and then by note. The figures are computed
 * once from the input, and both the facts and the rows read them. The part about notes appears
 * when at least one run has a note; a last row, titled "Undefined" and with null as its id, then
 * takes the runs without one, so the shares can be read side by side.
 */
import { Component, computed, input } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { completionFigures } from '#domain/sequence-completions';
import type { SequenceCompletionRecord } from '#domain/sequences';
import { type Fact, FactsComponent } from '../../kit/facts.component';
import { ListRowComponent } from '../../kit/list-row.component';
import { ModalHeaderComponent } from '../../kit/modal-header.component';

/** How often and how long the member has trained in these runs, and for which of their notes. */
@Component({
  selector: 'sequence-analytics',
  imports: [FactsComponent, IonContent, ListRowComponent, ModalHeaderComponent],
  template: `
    <app-modal-header heading="Analytics" />
    <ion-content>
      <div class="page form">
        <h2 class="section">Total</h2>
        <app-facts [of]="total()" />
        @if (figures().notes.length) {
          <h2 class="section">Note</h2>
          <div class="list">
            @for (note of [...figures().notes, { id: null, title: 'Undefined', ...figures().noNote }]; track note.id) {
              <app-list-row [heading]="'Note : ' + (note.title ?? '')">
                <p>Number : {{ note.number }} - {{ note.numberShare }}</p>
                <p>Length : {{ note.length }} mins - {{ note.lengthShare }}</p>
              </app-list-row>
            }
          </div>
        }
      </div>
    </ion-content>
  `,
})
export class SequenceAnalyticsModal {
  readonly selected = input.required<readonly SequenceCompletionRecord[]>();
  /**
   * Shared by the template and the total, and computed again when another selection comes in.
   */
  protected readonly figures = computed(() => completionFigures(this.selected()));
  /**
   * Pairs of label and text, in the order in which they are shown. The dates are turned into
   * strings here because a fact holds text.
   */
  protected readonly total = computed((): Fact[] => {
    const { start, end, total } = this.figures();
    return [
      ['Start', String(start)],
      ['End', String(end)],
      ['Number', total.number],
      ['Length', `${total.length} mins`],
    ];
  });
}
