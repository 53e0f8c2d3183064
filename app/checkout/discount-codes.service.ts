import { Injectable, inject } from '@angular/core';
import { firstValueFrom } from 'rxjs';
import { type CheckoutSettings, checkoutSettingsPath } from '#domain/checkout';
import { type DiscountAnswer, type DiscountCode, type DiscountPlace, withDiscount } from '#domain/discounts';
import { AnalyticsService } from '../core/analytics.service';
import { AuthService } from '../core/auth.service';
import type { ApiError } from '../core/cloud-api';
import { PaymentService } from '../core/payment.service';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { DATABASE } from '../platform/hosts';
import { Overlays } from '../platform/overlays/overlays.service';

/** Members ask for the codes that they may use. Only staff read and change the list of them. */
@Injectable({ providedIn: 'root' })
export class DiscountCodesService {
  private readonly analytics = inject(AnalyticsService);
  private readonly auth = inject(AuthService);
  private readonly cloud = inject(PaymentService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly overlays = inject(Overlays);

  /** The code that somebody has typed, or why they can't use it. */
  async claim(typed: string, place: DiscountPlace): Promise<DiscountAnswer> {
    try {
      const answer = await firstValueFrom(this.cloud.claimDiscountCode(typed, place));
      return answer.code ? { code: received(answer.code) } : answer;
    } catch (error) {
      return { message: (error as ApiError).message };
    }
  }

  /** Asks somebody for a code. Who can't use it hears why. */
  async enter(place: DiscountPlace): Promise<DiscountCode | null> {
    const typed = await this.overlays.typed('Enter a discount code', 'Claim', {
      attributes: { autocapitalize: 'off', autocomplete: 'off' },
    });
    if (typed === null) return null;
    const { code, message } = await this.overlays.busy(() => this.claim(typed, place));
    if (message) await this.feedback.presentToast(message, 3000);
    return code ?? null;
  }

  /** Whether somebody thinks better of a code. */
  asksToRemove = () => this.overlays.confirm('Remove discount code', 'You pay the full price then.', 'Remove');

  /** The code that applies without being typed. */
  async automatic(place: DiscountPlace): Promise<DiscountCode | null> {
    if (!this.auth.uid()) return null;
    const { code } = await firstValueFrom(this.cloud.automaticDiscountCode(place));
    return code && received(code);
  }

  /**
   * Puts a code in the place of what it was when it was read, among whatever codes there are by now. Without `was` it is added,
   * without `now` it is taken out. Gives the new list, or null when somebody else has changed or deleted the code meanwhile.
   */
  async change(was: DiscountCode | null, now: DiscountCode | null): Promise<DiscountCode[] | null> {
    const lists = await this.database.transaction(async (transaction) => {
      const settings = await transaction.get<CheckoutSettings>(checkoutSettingsPath);
      const before = settings?.discountCodes ?? [];
      const after = withDiscount(before, was, now);
      if (after) transaction.merge(checkoutSettingsPath, { discountCodes: after });
      return after && { before, after };
    });
    if (!lists) return null;
    const operation = !was ? 'add' : now ? 'edit' : 'delete';
    const [old, changed] = [{ discountCodes: lists.before }, { discountCodes: lists.after }];
    void this.analytics.trackChange('checkoutSettings', checkoutSettingsPath, operation, old, changed);
    return lists.after;
  }
}

/** Dates travel as text. */
const received = (code: DiscountCode): DiscountCode => ({ ...code, expiryDate: code.expiryDate && new Date(code.expiryDate) });
