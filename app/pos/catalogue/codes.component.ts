import { Component, inject } from '@angular/core';
import type { DiscountCode } from '#domain/discounts';
import { moneyWriter } from '../../core/money';
import { PosTransaction } from '../sale';
import { FoldComponent } from '../fold.component';
import { codeText } from '../texts';
import { ChipComponent } from './chip.component';

/** Every code that there is. The next line takes the chosen one. */
@Component({
  selector: 'app-pos-codes',
  imports: [ChipComponent, FoldComponent],
  template: `
    @if (pos.discountCodes().length) {
      <app-fold name="Discounts">
        @for (code of pos.discountCodes(); track $index) {
          <app-pos-chip [on]="pos.selectedDiscountCode() === code" [title]="code.name ?? ''" (click)="toggleSelectedCode(code)">
            {{ codeText(code, 2, '..', money).toLowerCase() }}
          </app-pos-chip>
        }
      </app-fold>
    }
  `,
})
export class CodesComponent {
  protected readonly money = moneyWriter();
  protected readonly pos = inject(PosTransaction);
  protected readonly codeText = codeText;

  /** While one is chosen, any press lets it go. */
  protected toggleSelectedCode(code: DiscountCode) {
    this.pos.selectedDiscountCode.update((chosen) => (chosen ? null : code));
  }
}
