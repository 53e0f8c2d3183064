import Stripe from 'stripe';
import type { IntentCreateResponse } from '#domain/payments';
import { CardProviderError } from './provider.ts';
import type { CardProvider } from './provider.ts';

/** Real payments, in the account that staff have connected. */
export function stripeProvider(secretKey: string, config: Stripe.StripeConfig = {}): CardProvider {
  const stripe = new Stripe(secretKey, { maxNetworkRetries: 2, timeout: 20_000, telemetry: false, ...config });

  return {
    createCustomer: async ({ uid, email, name }) => (await asked(stripe.customers.create({ email, name, metadata: { uid } }))).id,

    async findCustomer(id, uid) {
      const customer = await asked(stripe.customers.retrieve(id)).catch((error: unknown) => {
        if (error instanceof CardProviderError && error.raw.code === 'resource_missing') return null;
        throw error;
      });
      // customers from before this backend carry no uid
      if (!customer || customer.deleted || (customer.metadata['uid'] ?? uid) !== uid) return null;
      const chosen = customer.invoice_settings.default_payment_method ?? customer.default_source ?? null;
      return { id, defaultCard: typeof chosen === 'string' ? chosen : (chosen?.id ?? null) };
    },

    async savedCards(customer) {
      const { data } = await asked(stripe.paymentMethods.list({ customer, type: 'card', limit: 100 }));
      return data.map(({ id, card }) => {
        const { brand, last4, exp_month, exp_year } = card!;
        return { id, card: { brand, last4, exp_month, exp_year } };
      });
    },

    async createPayment(customer, amount, currency) {
      const [paymentIntent, keys] = await Promise.all([
        asked(stripe.paymentIntents.create({ customer, amount, currency, allowed_payment_method_types: ['card'] })),
        sheetKeys(customer),
      ]);
      return { customerId: customer, paymentIntent: intent(paymentIntent), ...keys };
    },

    async createSetup(customer) {
      const [setupIntent, keys] = await Promise.all([
        // the app's card element is set up for the same use, and the two have to agree
        asked(stripe.setupIntents.create({ customer, usage: 'on_session', allowed_payment_method_types: ['card'] })),
        sheetKeys(customer),
      ]);
      return { customerId: customer, setupIntent: intent(setupIntent), ...keys };
    },
  };

  async function sheetKeys(customer: string): Promise<Pick<IntentCreateResponse, 'ephemeralKey' | 'customerSession'>> {
    const [key, session] = await Promise.all([
      asked(stripe.ephemeralKeys.create({ customer }, { apiVersion: Stripe.API_VERSION })),
      asked(
        stripe.customerSessions.create({
          customer,
          components: {
            payment_element: {
              enabled: true,
              features: {
                payment_method_redisplay: 'enabled',
                payment_method_allow_redisplay_filters: ['always', 'limited', 'unspecified'],
                payment_method_save: 'enabled',
                payment_method_save_usage: 'on_session',
              },
            },
          },
        }),
      ),
    ]);
    return { ephemeralKey: { secret: key.secret! }, customerSession: { client_secret: session.client_secret } };
  }
}

const intent = ({ id, client_secret }: { id: string; client_secret: string | null }) => ({ id, client_secret: client_secret! });

async function asked<T>(answer: Promise<T>): Promise<T> {
  try {
    return await answer;
  } catch (error) {
    if (!(error instanceof Stripe.errors.StripeError)) throw error;
    const { message, code, decline_code, statusCode = 502 } = error;
    // the account's own trouble (a revoked key, a right that is missing) is nothing that a member can mend or should read
    if (statusCode === 401 || statusCode === 403 || statusCode >= 500) {
      console.error(`Card payments: ${message}`);
      throw new CardProviderError(502, { message: 'Card payments are not working right now. Please try again later.', code });
    }
    throw new CardProviderError(statusCode, { message, code, decline_code });
  }
}
