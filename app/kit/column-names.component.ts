import { Component, input } from '@angular/core';

/**
 * The names above a list of staff whose rows are columns on a desktop. Elsewhere there are none: each row says by itself what it
 * has. First comes the heading of a row, then its text, then its labels.
 *
 *     <app-column-names [of]="['Name', 'Items', 'Status', 'Ordered', 'Payment']" />
 */
@Component({
  selector: 'app-column-names',
  template: `
    <div class="names" aria-hidden="true">
      <span>{{ of()[0] }}</span>
      <span>{{ of()[1] }}</span>
      <div class="labels">
        @for (name of of().slice(2); track $index) {
          <span>{{ name }}</span>
        }
      </div>
    </div>
  `,
  styles: `
    :host {
      display: block;
      container-type: inline-size;
    }
    .names {
      display: none;
      grid-template-columns: minmax(0, 3fr) minmax(0, 3fr) minmax(0, 5fr);
      column-gap: var(--space-16);
      padding: 0 50px var(--space-4) 88px;
      font-size: var(--text-12);
      font-weight: 700;
      color: var(--muted);
    }
    .labels {
      display: grid;
      grid-template-columns: repeat(3, minmax(0, 1fr));
      gap: var(--space-4);
    }
    @container (min-width: 56rem) {
      .names {
        display: grid;
      }
    }
  `,
})
export class ColumnNamesComponent {
  readonly of = input.required<readonly string[]>();
}
