import { Signal, effect, inject, signal, untracked } from '@angular/core';
import { firstValueFrom } from 'rxjs';
import type { StripeCustomer, StripeSource } from '#domain/payments';
import type { UserRecord } from '#domain/user-records';
import { DATABASE } from '../platform/hosts';
import { CloudApi } from './cloud-api';
import { live } from './live';

/** The cards that a person has saved, asked for again whenever the person's record or the card provider changes. */
export function savedCards(user: Signal<UserRecord | null>) {
  const cloud = inject(CloudApi);
  const database = inject(DATABASE);
  const settings = live(() => (user() ? database.doc<{ publishableKey?: string }>('config/stripe/publishable/publishable') : null), null);
  const sources = signal<StripeSource[]>([]);
  const loading = signal(true);
  let latest = 0;

  /** Resolves when the provider has answered or failed; at once while there is none. */
  async function check(): Promise<null> {
    const lookup = ++latest;
    sources.set([]);
    if (!user() || !settings()?.publishableKey) return null;
    const found = await firstValueFrom(cloud.get<StripeCustomer>('stripeExpressApp/customer/')).catch((error: unknown) => {
      console.error(error);
      return null;
    });
    if (lookup !== latest) return null;
    sources.set(found?.sources?.data ?? []);
    loading.set(false);
    return null;
  }

  effect(() => {
    user();
    settings();
    void untracked(check);
  });

  return { sources: sources.asReadonly(), loading: loading.asReadonly(), check };
}
