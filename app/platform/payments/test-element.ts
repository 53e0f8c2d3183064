/*
 * Puts the test card form where Stripe's fields would stand and sends its entries to the backend's
 * test routes. Mounting first fetches the amount and saved cards of a payment; confirming sends
 * the entry and, if asked to, puts the bank's question and sends the reply. Confirming turns
 * failures into answers, so the sheet stays open, whereas a failure while mounting is thrown.
 */
import { ApplicationRef, EnvironmentInjector, createComponent, inputBinding, outputBinding } from '@angular/core';
import type { StripePaymentMethod } from '#domain/payments';
import { Overlays } from '../overlays/overlays.service';
import { environment } from '../../environment';
import { TestCardComponent } from './test-card.component';
import type { CardAnswer, CardElement, CardElementOptions } from './payments';

interface OpenIntent {
  amount: number;
  currency: string;
  cards: StripePaymentMethod[];
}

/** Stands in for the provider's fields while no money moves, and answers like them. */
export async function mountTestElement(
  host: HTMLElement,
  { change, payment }: CardElementOptions,
  injector: EnvironmentInjector,
): Promise<CardElement> {
  // Undefined when a card is only being saved: the form then offers no saved cards and no choice
  // to save, and there is no total.
  const intent = payment && (await ask<OpenIntent>('intent', { clientSecret: payment.clientSecret }));
  const card = createComponent(TestCardComponent, {
    environmentInjector: injector,
    hostElement: host,
    bindings: [inputBinding('saved', () => intent?.cards ?? []), inputBinding('pays', () => !!intent), outputBinding('changed', change)],
  });
  // A component created by hand isn't part of any view, so without this its changes wouldn't be
  // drawn.
  injector.get(ApplicationRef).attachView(card.hostView);

  return {
    total: intent,
    // The error has no message because the form marks its own fields, but its presence is enough
    // to stop the sending.
    submit: () => Promise.resolve(card.instance.check() ? {} : { error: {} }),
    // The entry is read only now, so it holds what the form shows at the time of confirming.
    confirm: (clientSecret) => confirmTest(clientSecret, card.instance.entry(), injector),
    remove: () => card.destroy(),
  };
}

export async function confirmTest(clientSecret: string, entry: object, injector: EnvironmentInjector): Promise<CardAnswer> {
  try {
    const { status } = await ask<{ status: string }>('confirm', { clientSecret, ...entry });
    // A "no" is sent as well, as approved: false, and the backend decides what follows. If it
    // refuses, ask throws and the refusal becomes the answer.
    if (status === 'requires_action') await ask('confirm', { clientSecret, approved: await bankAsks(injector) });
    return {};
  } catch (error) {
    return { error: error as Error };
  }
}

async function bankAsks(injector: EnvironmentInjector): Promise<boolean> {
  const { role } = await injector.get(Overlays).ask({
    header: 'Is this you?',
    message: 'Some banks ask before they let a card through. This is the test bank asking.',
    backdropDismiss: false,
    cssClass: 'bank',
    buttons: [
      { text: "No, it's not", role: 'cancel' },
      { text: "Yes, it's me", role: 'confirm' },
    ],
  });
  // Only the "yes" button counts; any other way of closing is a no.
  return role === 'confirm';
}

async function ask<T>(path: string, body: object): Promise<T> {
  const notConnected = () => Promise.reject(new Error('No connection. Please check it and try again.'));
  // A failed request and one cut off after 30 seconds both end in the same message about the
  // connection.
  const answer = await fetch(`${environment.functionsURL}/localCards/${path}`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify(body),
    signal: AbortSignal.timeout(30_000),
  }).catch(notConnected);
  // what isn't from the backend is no JSON
  const result = await answer.json().catch(notConnected);
  // A refusal arrives as JSON with its own message, which is what the person gets to read.
  if (!answer.ok) throw new Error(result.message);
  return result;
}
