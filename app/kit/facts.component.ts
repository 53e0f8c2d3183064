/*
 * Draws labelled values as a description list, filtered by a computed signal so that the lines
 * follow `of`.
 */
import { Component, computed, input } from '@angular/core';
import { IonBadge } from '@ionic/angular/ion-badge';

type Known = string | number | false | null | undefined;
/**
 * The label tracks its line, so no two facts of one list may share it.
 */
export type Fact = readonly [label: string, value: Known, badge?: Known];

/** What is known of a record, a line each. What is empty, or 0, is left out. */
@Component({
  selector: 'app-facts',
  imports: [IonBadge],
  template: `
    <dl class="list">
      @for (fact of known(); track fact[0]) {
        <div>
          <dt>{{ fact[0] }}</dt>
          <dd>
            {{ fact[1] }}
            @if (fact[2]) {
              <ion-badge color="light">{{ fact[2] }}</ion-badge>
            }
          </dd>
        </div>
      }
    </dl>
  `,
  styles: `
    dl {
      container-type: inline-size;
    }
    div {
      display: flex;
      gap: 0 var(--space-16);
      padding: var(--space-12) var(--space-16);
    }
    dt {
      flex: 0 0 33%;
      max-width: 200px;
      color: var(--muted);
    }
    dd {
      flex: 1;
      min-width: 0;
      margin: 0;
      overflow-wrap: anywhere;
      white-space: pre-line;
      user-select: text;
    }
    /* Large text has no room for both beside each other */
    @container (max-width: 15rem) {
      div {
        flex-direction: column;
      }
    }
  `,
})
export class FactsComponent {
  readonly of = input.required<readonly Fact[]>();
  /**
   * A badge alone keeps its line: ['Visits', 0, 'New'] stays and shows the 0, while ['Visits', 0]
   * goes. The text '0' isn't empty and stays as well.
   */
  protected readonly known = computed(() => this.of().filter(([, value, badge]) => value || badge));
}
