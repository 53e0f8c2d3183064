/*
 * Mounts Stripe's payment fields and confirms payments and cards with them, or pays with a card
 * that is already saved. Each way first loads Stripe for the given key. Errors that Stripe returns
 * are passed on as answers, whereas a library that doesn't load throws. An error whose intent has
 * already succeeded counts as success, so that trying again after a lost answer doesn't look like
 * a refusal.
 */
import { loadStripe } from '@stripe/stripe-js/pure';
import type { Appearance, Stripe } from '@stripe/stripe-js';
import type { CardAnswer, CardElement, CardElementOptions } from './payments';

async function provider(publishableKey: string): Promise<Stripe> {
  const stripe = await loadStripe(publishableKey);
  if (!stripe) throw new Error('The card fields could not be loaded. Please check your connection and try again.');
  return stripe;
}

export async function confirmStripe(publishableKey: string, clientSecret: string, payment_method: string): Promise<CardAnswer> {
  const { error } = await (await provider(publishableKey)).confirmCardPayment(clientSecret, { payment_method });
  // A second try at a payment that went through brings an error whose intent says "succeeded", and
  // the answer is then empty.
  return error?.payment_intent?.status === 'succeeded' ? {} : { error };
}

/** The provider's own fields: what is typed into them never reaches this app. */
export async function mountStripeElement(host: HTMLElement, { publishableKey, change, payment }: CardElementOptions): Promise<CardElement> {
  const stripe = await provider(publishableKey);
  const appearance = themed(host);
  // A payment has its secret from the start, and the fields take their details from it. Saving a
  // card begins without one here, so the mode and currency are spelled out and the secret follows
  // in confirm.
  const elements = payment
    ? stripe.elements({ clientSecret: payment.clientSecret, customerSessionClientSecret: payment.customerSession, appearance })
    : stripe.elements({
        mode: 'setup',
        currency: 'aud',
        setupFutureUsage: 'off_session',
        captureMethod: 'manual',
        allowedPaymentMethodTypes: ['card'],
        appearance,
      });
  const fields = elements.create('payment');
  fields.on('change', ({ complete }) => change({ error: null, complete }));
  // Reported as an incomplete entry, which keeps the button disabled while the message shows.
  fields.on('loaderror', ({ error }) => change({ error: error.message ?? 'The card fields could not be loaded.', complete: false }));
  fields.mount(host);

  // Asked only for the amount to show. It stays undefined when a card is saved.
  const paid = payment && (await stripe.retrievePaymentIntent(payment.clientSecret)).paymentIntent;
  return {
    total: paid && { amount: paid.amount, currency: paid.currency },
    async submit() {
      const { error } = await elements.submit();
      return { error };
    },
    async confirm(clientSecret) {
      // With "if_required" the page is left only for a method that needs it; otherwise the answer
      // comes back here.
      const options = { elements, clientSecret, confirmParams: { return_url: location.href }, redirect: 'if_required' } as const;
      const { error } = payment ? await stripe.confirmPayment(options) : await stripe.confirmSetup(options);
      // the answer to an earlier try may have been lost on its way
      const done = [error?.payment_intent?.status, error?.setup_intent?.status].includes('succeeded');
      return done ? {} : { error };
    },
    remove: () => fields.destroy(),
  };
}

/** The business's colours, read where the fields stand. */
function themed(host: HTMLElement): Appearance {
  const style = getComputedStyle(host);
  // A property that isn't set reads as empty text. It becomes undefined, so that Stripe's own
  // default applies.
  const colour = (name: string) => style.getPropertyValue(name).trim() || undefined;
  return {
    variables: {
      colorPrimary: colour('--ink-primary'),
      colorBackground: colour('--ion-background-color'),
      colorText: colour('--ion-text-color'),
      borderRadius: '10px',
    },
  };
}
