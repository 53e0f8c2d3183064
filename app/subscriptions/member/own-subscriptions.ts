import { computed, inject, linkedSignal, signal } from '@angular/core';
import type { SubscribablePlan, SubscribableRecord, SubscriptionRecord } from '#domain/subscriptions';
import type { VisibilityRule } from '#domain/visibility';
import { asMet } from '../../core/as-met';
import { AuthService } from '../../core/auth.service';
import { SubscribablesService } from '../subscribables.service';

/** What the person has subscribed to. */
export function ownSubscriptions() {
  const auth = inject(AuthService);
  return {
    /** Until then nobody can say what may still be offered. */
    loading: computed(() => !auth.viewerKnown() || (auth.uid() !== null && auth.loadingSubscriptions())),
    /** By what it is for, or by its own id. Of two that are for the same, it is the one that is still to be paid. */
    to: (id: string): SubscriptionRecord | undefined => {
      const named = auth.mySubscriptions().filter((one) => [one.subscribableId, one.id].includes(id));
      return named.find(({ unpaid }) => unpaid) ?? named[0];
    },
    isTwice: (id: string) => auth.mySubscriptions().filter(({ subscribableId }) => subscribableId === id).length > 1,
  };
}

/** A subscribable, or that of a subscription, with the plans that this person can choose, and their subscription to it if they have one. */
export function oneSubscribable(id: string) {
  const auth = inject(AuthService);
  const own = ownSubscriptions();
  const service = inject(SubscribablesService);
  const met = asMet('subscribables');
  const loading = computed(() => service.loading() || own.loading() || met.loading());
  const leaving = signal(false);
  const subscription = linkedSignal<{ now?: SubscriptionRecord; stays: boolean }, SubscriptionRecord | undefined>({
    source: () => ({ now: own.to(id), stays: leaving() }),
    computation: ({ now, stays }, before) => (stays && before ? before.value : now),
  });
  /** What begins or ends the subscription, and leaves the page: until then, that stays as it is. */
  const leave = async <T>(work: () => Promise<T>): Promise<T> => {
    leaving.set(true);
    try {
      return await work();
    } finally {
      leaving.set(false);
    }
  };

  const isOffered = ({ archived, requiredGroups, restrictedGroups }: SubscribableRecord | SubscribablePlan) =>
    !archived && auth.checkAssetRestrictedPassed({ requiredGroups, restrictedGroups });
  const found = computed(() => {
    const held = subscription();
    return service.subscribables().find((one) => one.id === (held?.subscribableId ?? id)) ?? held?.subscribable;
  });
  /** The rule that keeps this person out. People keep what they pay for, also when it is offered to nobody else any more. */
  const closed = computed((): VisibilityRule | null => {
    const its = found();
    if (loading() || !its || its.archived || subscription()) return null;
    const { requiredGroups, restrictedGroups, restrictedMessage, restrictedRoute } = met(its);
    return isOffered({ ...its, requiredGroups }) ? null : { requiredGroups, restrictedGroups, restrictedMessage, restrictedRoute };
  });
  const subscribable = computed((): SubscribableRecord | null => {
    const [held, its] = [subscription(), found()];
    if (loading() || !its || closed() || !(held || !its.archived)) return null;
    const plans = its.plans?.filter((plan) => isOffered(plan) || plan.stripePlanId === held?.planId) ?? null;
    return { ...its, plans };
  });
  const name = computed(() => {
    const its = closed() ? found() : subscribable();
    return its ? { ...its, name: its.title ?? '' } : null;
  });
  return { subscribable, closed, subscription: subscription.asReadonly(), leave, name, waiting: { loading, error: service.error } };
}
