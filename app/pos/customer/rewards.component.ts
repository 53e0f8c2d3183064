/*
 * Splits the paid lines of the sale into those that points pay for and those that they could pay
 * for. The offers are put on the lines elsewhere, by the effect in `customerOffers()`. A press
 * here replaces one line in the sale, and both lists are computed anew from the result. The whole
 * component is hidden while both are empty.
 */
import { Component, computed, inject, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { type BookingLine, type ProductLine, withClaim, withoutClaim } from '#domain/pos';
import { claimText } from '#domain/pos-offers';
import { ListRowComponent } from '../../kit/list-row.component';
import { RewardProgramsService } from '../../rewards/reward-programs.service';
import { PosTransaction } from '../sale';
import { PartComponent } from '../part.component';

/**
 * The changes below take either kind of line and give back the same kind, which `changeLines()`
 * relies on as it goes through a mixed list.
 */
type Line = ProductLine | BookingLine;

/** What the customer pays for with points, and what else they could. */
@Component({
  selector: 'app-customer-rewards',
  imports: [IonButton, IonIcon, ListRowComponent, PartComponent],
  host: { '[hidden]': '!claimed().length && !eligible().length' },
  template: `
    <div class="list">
      @if (claimed().length) {
        <app-pos-part heading="Reward claims" icon="trophy" done [removable]="false" [(open)]="showRewardClaiming">
          <div class="list">
            @for (line of claimed(); track line.id) {
              <app-list-row class="capitalize" [heading]="text(line, 'Using')">
                <ion-button actions fill="clear" color="medium" aria-label="Remove claim" (click)="change(line, withoutClaim)">
                  <ion-icon slot="icon-only" name="close-circle" aria-hidden="true" />
                </ion-button>
              </app-list-row>
            }
          </div>
        </app-pos-part>
      }
      @if (eligible().length) {
        <app-pos-part heading="Claim reward" icon="star" [missing]="unsettled()" [(open)]="showRewardClaim">
          <div class="list">
            @for (line of eligible(); track line.id) {
              <app-list-row opens class="capitalize" [detail]="false" [heading]="text(line, 'Use')" (press)="change(line, withClaim)">
                <ion-button actions fill="clear" color="medium" aria-label="Don't offer" (click)="change(line, withoutOffer)">
                  <ion-icon slot="icon-only" name="trash" aria-hidden="true" />
                </ion-button>
              </app-list-row>
            }
          </div>
        </app-pos-part>
      }
    </div>
  `,
  styles: `
    :host:not([hidden]) {
      display: block;
    }
  `,
})
export class CustomerRewardsComponent {
  private readonly pos = inject(PosTransaction);
  private readonly programs = inject(RewardProgramsService).programs;
  /**
   * Templates reach only members of the class, so the imported functions are held as fields to be
   * passed to `change()`.
   */
  protected readonly withClaim = withClaim;
  protected readonly withoutClaim = withoutClaim;

  protected readonly showRewardClaiming = signal(false);
  protected readonly showRewardClaim = signal(false);

  protected readonly claimed = computed(() => this.pos.paidLines().filter(({ rewardActive }) => rewardActive));
  /** A reward may take the place of a code that nobody chose, as long as there is something to pay. */
  protected readonly eligible = computed(() =>
    this.pos.paidLines().filter(({ rewardEligible, discount, automatic, price }) => rewardEligible && (!discount || (automatic && price))),
  );
  /**
   * False only if a payment is chosen and the total is exactly 0. With a total of 12 the offer
   * stays marked as missing even after a payment was chosen, and with a total of 0 it does so
   * until one is.
   */
  protected readonly unsettled = computed(() => !this.pos.isPaymentChosen() || this.pos.calculateTotal().price !== 0);

  /**
   * Reads the programs at each call, so that the wording in the template follows when they load or
   * change.
   */
  protected readonly text = (line: Line, verb: 'Use' | 'Using') => claimText(line, this.programs(), verb);
  /**
   * Gives a copy with the offer taken off. Without `rewardEligible` the line no longer passes the
   * filter of `eligible`, so its row goes, while the line itself stays in the sale.
   */
  protected readonly withoutOffer = <L extends Line>(line: L): L => ({ ...line, rewardEligible: null, rewardEligibleClaimer: null });

  protected change({ id }: Line, change: <L extends Line>(line: L) => L) {
    this.pos.changeLines((line) => (line.id === id ? change(line) : line));
  }
}
