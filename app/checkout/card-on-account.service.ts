import { Injectable, inject } from '@angular/core';
import { AuthService } from '../core/auth.service';
import type { ApiError } from '../core/cloud-call';
import { isOffline } from '../core/is-offline';
import { NewCardService } from '../core/new-card.service';
import { PaymentService } from '../core/payment.service';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { Overlays } from '../platform/overlays/overlays.service';

const badCard = 'Something went wrong with your card. Check with your bank to ensure the card is currently valid and has sufficient funds.';

/** Saves cards in the signed-in person's account. */
@Injectable({ providedIn: 'root' })
export class CardOnAccountService {
  private readonly auth = inject(AuthService);
  private readonly feedback = inject(UiFeedbackService);
  private readonly newCard = inject(NewCardService);
  private readonly overlays = inject(Overlays);
  private readonly payments = inject(PaymentService);

  /** Whether one was saved. It is offered for what another one couldn't pay. */
  async add(): Promise<boolean> {
    const isSaved = await this.save();
    if (isSaved) await this.newCard.offer();
    return isSaved;
  }

  async save(): Promise<boolean> {
    try {
      return (await this.payments.launchStripeIntent(this.auth.uid()!)).status === 'completed';
    } catch (failure) {
      console.error(failure);
      await this.feedback.presentToast(isOffline(failure) ? (failure as ApiError).message : badCard, 4000);
      return false;
    }
  }

  /** Whether there is one, for what staff accept unpaid only then. Who has none can add it, and comes back to what they were sending. */
  async isThere(message: string | null): Promise<boolean> {
    if (await this.overlays.busy(this.payments.hasCard)) return true;
    const isAdded = (await this.overlays.confirm('Add card', message ?? '', 'Add card')) && (await this.add());
    if (isAdded) await this.feedback.presentToast('Your card is saved. You can go on now.', 4000);
    return false;
  }
}
