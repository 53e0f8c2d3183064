/*
 * Asks the server for a test message and shows its answer in an alert. A failed request ends in an
 * alert too, so callers need only wait and get no result back.
 */
import { Injectable, inject } from '@angular/core';
import { firstValueFrom } from 'rxjs';
import type { ApiError } from '../core/cloud-api';
import { PaymentService } from '../core/payment.service';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { Overlays } from '../platform/overlays/overlays.service';

/** Has the business send a message to whoever asks, with the settings that are stored, and shows what came of it. */
@Injectable({ providedIn: 'root' })
export class NotificationTestService {
  private readonly cloud = inject(PaymentService);
  private readonly feedback = inject(UiFeedbackService);
  private readonly overlays = inject(Overlays);

  async test(type: 'email' | 'text', templateId: string | null = null) {
    try {
      const answer = await this.overlays.busy(() => firstValueFrom(this.cloud.testNotification(type, templateId)));
      await this.feedback.presentAlert('Test successful', 'Response', JSON.stringify(answer));
    } catch (failure) {
      // Picks two fields, so the alert leaves out whatever else the error carries. JSON.stringify
      // drops undefined ones: without a status, only the message is shown.
      const { status, message } = failure as ApiError;
      await this.feedback.presentAlert('Test error', 'response', JSON.stringify({ status, message }));
    }
  }
}
