import { EnvironmentInjector, Injectable, inject } from '@angular/core';
import { isTestKey } from '#domain/test-cards';
import { Overlays } from '../overlays/overlays.service';
import { isNative } from '../phone/device';

/** What opens a sheet. All of it comes from the backend, for one payment or one card, and is never kept. */
export interface SheetRequest {
  clientSecret: string;
  customerId: string;
  /** Shows the customer's saved cards in the sheet of a phone. */
  ephemeralKey: string;
  /** The same in a browser. */
  customerSession?: string;
  merchantName: string;
  /** All that the business takes. */
  currencies?: string[];
}

/** Asked when somebody is about to be charged: an error keeps the sheet open, a rejection closes it. */
export type MayCharge = () => Promise<CardAnswer>;

export type SheetKind = 'payment' | 'setup';
export type SheetOutcome = 'completed' | 'cancelled';

/** The provider's own card fields within a page. */
export interface CardElement {
  /** What is paid, in hundredths; nothing while a card is only saved. */
  readonly total?: { amount: number; currency: string };
  /** Checks what was typed and marks what is wrong with it. */
  submit(): Promise<CardAnswer>;
  /** Pays or saves what the secret stands for, after the bank's question if there is one. */
  confirm(clientSecret: string): Promise<CardAnswer>;
  remove(): void;
}

export interface CardAnswer {
  error?: { message?: string };
}

export interface CardElementOptions {
  publishableKey: string;
  /** `error` belongs under the element; the button that sends it is for complete entries only. */
  change(entry: { error: string | null; complete: boolean }): void;
  /** To pay this now; without it the element saves a card. */
  payment?: SheetRequest;
}

/**
 * Card payments on this device: the payment plugin's sheet on a phone, the provider's fields in a sheet of our own in a browser,
 * and a test mode of the same while the business has no provider. What each needs is loaded when it is first opened.
 */
@Injectable({ providedIn: 'root' })
export class Payments {
  private readonly overlays = inject(Overlays);
  private readonly injector = inject(EnvironmentInjector);
  private publishableKey = '';

  async useKey(publishableKey: string): Promise<void> {
    this.publishableKey = publishableKey;
    if (this.usesPlugin()) await (await import('./native-sheet')).stripePlugin.initialize({ publishableKey });
  }

  /** The plugin's sheet can't ask `mayCharge`. */
  presentPaymentSheet(request: SheetRequest, mayCharge?: MayCharge): Promise<SheetOutcome> {
    return this.present('payment', request, mayCharge);
  }

  /** Saves a card without taking money. */
  presentCardSetup(request: SheetRequest): Promise<SheetOutcome> {
    return this.present('setup', request);
  }

  /** Pays with a saved card, after its bank's question. On a phone the plugin's sheet asks it. A refusal is like one of the backend's. */
  async payWithSaved(request: SheetRequest, cardId: string): Promise<SheetOutcome> {
    if (this.usesPlugin()) return this.present('payment', request);
    const { error } = isTestKey(this.publishableKey)
      ? await (await import('./test-element')).confirmTest(request.clientSecret, { savedCard: cardId }, this.injector)
      : await (await import('./stripe-element')).confirmStripe(this.publishableKey, request.clientSecret, cardId);
    if (error) throw Object.assign(new Error(error.message), { status: 402 });
    return 'completed';
  }

  async mountCardElement(host: HTMLElement, options: CardElementOptions): Promise<CardElement> {
    if (!isTestKey(options.publishableKey)) return (await import('./stripe-element')).mountStripeElement(host, options);
    return (await import('./test-element')).mountTestElement(host, options, this.injector);
  }

  private usesPlugin = () => isNative() && !isTestKey(this.publishableKey);

  private async present(kind: SheetKind, request: SheetRequest, mayCharge?: MayCharge): Promise<SheetOutcome> {
    if (this.usesPlugin()) {
      const { presentNatively, stripePlugin } = await import('./native-sheet');
      return presentNatively(stripePlugin, kind, request);
    }
    const { CardSheetModal } = await import('./card-sheet.modal');
    const inputs = { kind, request, publishableKey: this.publishableKey, mayCharge };
    const { data, role } = await this.overlays.openModal(CardSheetModal, inputs, { cssClass: 'card-sheet' });
    if (role === 'failed') throw data;
    return role === 'completed' ? 'completed' : 'cancelled';
  }
}
