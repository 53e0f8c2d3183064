import { Component, inject } from '@angular/core';
import type { DiscountCode } from '#domain/discounts';
import { Counter } from '../sale';
import { FoldComponent } from '../fold.component';
import { codeText } from '../texts';
import { ChipComponent } from './chip.component';

/** Every code that there is. The next line takes the chosen one. */
@Component({
  selector: 'app-counter-codes',
  imports: [ChipComponent, FoldComponent],
  template: `
    @if (counter.discountCodes().length) {
      <app-fold name="Discounts">
        @for (code of counter.discountCodes(); track $index) {
          <app-counter-chip [on]="counter.selectedDiscountCode() === code" [title]="code.name ?? ''" (click)="toggleSelectedCode(code)">
            {{ codeText(code, 2, '..').toLowerCase() }}
          </app-counter-chip>
        }
      </app-fold>
    }
  `,
})
export class CodesComponent {
  protected readonly counter = inject(Counter);
  protected readonly codeText = codeText;

  /** While one is chosen, any press lets it go. */
  protected toggleSelectedCode(code: DiscountCode) {
    this.counter.selectedDiscountCode.update((chosen) => (chosen ? null : code));
  }
}
