import { Component, DestroyRef, computed, inject, input } from '@angular/core';
import { type DiscountCode, type DiscountedThing, isForThing, isPersonal } from '#domain/discounts';
import { moneyWriter } from '../../core/money';
import { PosTransaction } from '../sale';
import { FoldComponent } from '../fold.component';
import { codeText } from '../texts';
import { ChipComponent } from './chip.component';

/** The codes that the customer may have for a thing. The next line takes the chosen one, unless the panel closes before. */
@Component({
  selector: 'app-pos-codes',
  imports: [ChipComponent, FoldComponent],
  template: `
    @if (codes().length || waiting()) {
      <app-fold name="Discounts">
        @for (code of codes(); track $index) {
          <app-pos-chip [on]="pos.selectedDiscountCode() === code" [title]="code.name ?? ''" (click)="toggleSelectedCode(code)">
            {{ codeText(code, 2, '..', money).toLowerCase() }}
          </app-pos-chip>
        }
        @if (waiting()) {
          <p class="muted">Codes for members appear once you have chosen the customer.</p>
        }
      </app-fold>
    }
  `,
})
export class CodesComponent {
  protected readonly money = moneyWriter();
  protected readonly pos = inject(PosTransaction);
  protected readonly codeText = codeText;

  readonly kind = input.required<DiscountedThing['kind']>();
  /** Its id. */
  readonly of = input.required<string>();
  private readonly thing = computed(() => ({ kind: this.kind(), id: this.of() }));
  protected readonly codes = computed(() => this.pos.discountCodes().filter((code) => this.pos.mayTake(code, this.thing())));
  /** Whether there are others, for people whom nobody has named yet. */
  protected readonly waiting = computed(
    () => !this.pos.selectedUser() && this.pos.discountCodes().some((code) => isPersonal(code) && isForThing(code, this.thing())),
  );
  private chosenHere: DiscountCode | null = null;

  constructor() {
    inject(DestroyRef).onDestroy(() => {
      // another panel may be open as well, with a code of its own
      if (this.pos.selectedDiscountCode() === this.chosenHere) this.pos.selectedDiscountCode.set(null);
    });
  }

  /** While one is chosen, any press lets it go. */
  protected toggleSelectedCode(code: DiscountCode) {
    this.chosenHere = this.pos.selectedDiscountCode() ? null : code;
    this.pos.selectedDiscountCode.set(this.chosenHere);
  }
}
