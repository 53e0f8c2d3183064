import { Injectable, inject } from '@angular/core';
import type { Data } from '#domain/documents';
import { typedCents } from '#domain/money';
import { type Refundable, paymentIn } from '#domain/refunds';
import type { ApiError } from '../core/cloud-api';
import { PaymentService } from '../core/payment.service';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { Overlays } from '../platform/overlays/overlays.service';

interface RefundQuestion {
  header: string;
  subHeader: string;
  placeholder: string;
  /** The buttons for a part of what was paid, and for all of it. */
  part: string;
  all: string;
  /** What staff read who ask for a part and type no amount; without it, nothing happens. */
  empty?: string;
}

/** Gives people their money back. */
@Injectable({ providedIn: 'root' })
export class RefundsService {
  private readonly feedback = inject(UiFeedbackService);
  private readonly overlays = inject(Overlays);
  private readonly payments = inject(PaymentService);

  /** Asks staff how much of it goes back, and sees to that. */
  async ask(kind: Refundable, record: Data, { header, subHeader, placeholder, part, all, empty }: RefundQuestion): Promise<void> {
    const { data, role } = await this.overlays.ask({
      header,
      subHeader,
      inputs: [{ name: 'refundAmount', type: 'text', placeholder, attributes: { inputmode: 'decimal', 'aria-label': 'Amount' } }],
      buttons: [
        { text: 'Cancel', role: 'cancel' },
        { text: part, role: 'part' },
        { text: all, role: 'all' },
      ],
    });
    const { left } = paymentIn(kind, record);
    const typed = data?.values['refundAmount'] ?? '';
    if (role === 'all') await this.refund(kind, record, left);
    else if (role === 'part' && typed.trim()) await this.refund(kind, record, Math.min(typedCents(typed), left));
    else if (role === 'part' && empty) await this.feedback.presentAlert('Error', null, empty);
  }

  private async refund(kind: Refundable, record: Data, cents: number): Promise<void> {
    if (!cents) return this.feedback.presentAlert('Error', null, 'Please type an amount above 0, such as 14.75.');
    try {
      await this.overlays.busy(() => this.payments.refundSale(kind, record, cents));
    } catch (failure) {
      console.error(failure);
      const { isOpen, message } = failure as ApiError;
      return this.feedback.presentAlert(isOpen ? 'Not known yet' : 'Error', null, message);
    }
    await this.feedback.presentAlert('Refunded', null, 'Successfully refunded');
  }
}
