import { inject } from '@angular/core';
import { firstValueFrom } from 'rxjs';
import { toCents } from '#domain/money';
import type { SubscribablePlan, SubscribableRecord } from '#domain/subscriptions';
import { PaymentService } from '../../core/payment.service';

interface Price {
  name: string | null;
  interval: string | null;
  price: number | null;
}

/** What subscribables have at the card provider: a product each, and a plan for every price. */
export function providerPlans() {
  const payments = inject(PaymentService);
  /** What is there already isn't made again when a new subscribable couldn't be stored and somebody tries once more. */
  const known = new Map<string, string>();

  async function once(key: string, make: () => Promise<string>) {
    const id = known.get(key) ?? (await make());
    known.set(key, id);
    return id;
  }

  async function makeProduct(name: string): Promise<string> {
    return (await firstValueFrom(payments.createProduct(name)))['id'];
  }

  async function makePlan(product: string, { name, interval, price }: Price, location: string | null): Promise<string> {
    const [amount, nickname] = [price ?? 0, [name ?? '', interval ?? '', price ?? 0].join(' ')];
    const plan = payments.addProductPricingPlan(product, interval ?? '', toCents(amount), nickname, location ?? '');
    return (await firstValueFrom(plan))['id'];
  }

  const provider = {
    makePlan,
    async forNew({ id, title: name, interval, amount: price, availableAt }: SubscribableRecord) {
      const stripeProductId = await once(id, () => makeProduct(id));
      const its = { name, interval, price };
      const key = JSON.stringify([id, its, availableAt]);
      return { stripeProductId, stripePlanId: await once(key, () => makePlan(stripeProductId, its, availableAt)) };
    },
    /** The same for one that has several plans already, which belong to another. Nobody pays by its archived ones. */
    async forCopy(subscribable: SubscribableRecord) {
      const made = await provider.forNew(subscribable);
      const plans: SubscribablePlan[] = [];
      for (const plan of (subscribable.plans ?? []).filter(({ archived }) => !archived)) {
        plans.push({ ...plan, stripePlanId: await makePlan(made.stripeProductId, plan, subscribable.availableAt) });
      }
      return { ...made, plans: subscribable.plans && plans };
    },
  };
  return provider;
}
