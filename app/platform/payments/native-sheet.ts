/*
 * Opens the phone plugin's sheet and turns its events into one promise. Listeners are added first,
 * then the sheet is created and presented, and the first event or failed call decides the outcome.
 * A payment uses the payment sheet; saving a card uses the payment flow, which has a confirming
 * step of its own.
 */
import { registerPlugin } from '@capacitor/core';
import type { PluginListenerHandle } from '@capacitor/core';
import type { SheetKind, SheetOutcome, SheetRequest } from './payments';

interface SheetOptions {
  paymentIntentClientSecret?: string;
  setupIntentClientSecret?: string;
  customerId: string;
  customerEphemeralKeySecret: string;
  merchantDisplayName: string;
  withZipCode: boolean;
}

/** The part of the payment plugin that the app uses. Its events are "paymentSheetCompleted", "paymentFlowCanceled" and so on. */
export interface StripePlugin {
  initialize(options: { publishableKey: string }): Promise<void>;
  createPaymentSheet(options: SheetOptions): Promise<void>;
  presentPaymentSheet(): Promise<unknown>;
  createPaymentFlow(options: SheetOptions): Promise<void>;
  presentPaymentFlow(): Promise<unknown>;
  confirmPaymentFlow(): Promise<unknown>;
  addListener(event: string, listener: (detail: unknown) => void): Promise<PluginListenerHandle>;
}

export const stripePlugin = registerPlugin<StripePlugin>('Stripe');

/** Resolves with the first event of this sheet, then removes its listeners. */
export async function presentNatively(plugin: StripePlugin, kind: SheetKind, request: SheetRequest): Promise<SheetOutcome> {
  // Also the start of the event names: a setup listens for "paymentFlowCompleted", a payment for
  // "paymentSheetCompleted".
  const sheet = kind === 'payment' ? 'paymentSheet' : 'paymentFlow';
  let resolve!: (outcome: SheetOutcome) => void;
  let reject!: (reason: unknown) => void;
  // Takes the promise's two settling functions out, so that listeners made later can call them.
  // After the first call the others have no effect.
  const outcome = new Promise<SheetOutcome>((...settle) => ([resolve, reject] = settle));
  // a failure may come before anybody waits for it
  outcome.catch(() => undefined);
  // All listeners are in place before anything is presented; an event that came earlier would be
  // lost.
  const listeners = await Promise.all([
    plugin.addListener(`${sheet}Completed`, () => resolve('completed')),
    plugin.addListener(`${sheet}Canceled`, () => resolve('cancelled')),
    plugin.addListener(`${sheet}Failed`, (failure) => reject(kind === 'payment' ? failure : undefined)),
    plugin.addListener(`${sheet}FailedToLoad`, reject),
  ]);
  const options = {
    customerId: request.customerId,
    customerEphemeralKeySecret: request.ephemeralKey,
    merchantDisplayName: request.merchantName,
    withZipCode: false,
  };
  const present = async () => {
    if (kind === 'payment') {
      await plugin.createPaymentSheet({ ...options, paymentIntentClientSecret: request.clientSecret });
      await plugin.presentPaymentSheet();
    } else {
      await plugin.createPaymentFlow({ ...options, setupIntentClientSecret: request.clientSecret });
      await plugin.presentPaymentFlow();
      // Presenting the flow only takes the entry, and this call carries it out.
      await plugin.confirmPaymentFlow();
    }
  };
  try {
    // Not awaited, since events decide the outcome. A plugin call that fails rejects it too, so a
    // sheet that can't be created doesn't leave the caller waiting.
    present().catch(reject);
    return await outcome;
  } finally {
    // Runs after success and failure alike; a listener left behind would also hear the events of
    // the next sheet.
    await Promise.all(listeners.map((listener) => listener.remove()));
  }
}
