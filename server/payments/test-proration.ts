import type { Plan, Proration } from './provider.ts';

/**
 * What a change of plan costs in the test mode, in cents, by the rules that the real provider publishes: what is left of the period is given
 * back for the old plan and charged for the new one, with the next invoice or, where staff chose that, at once. Where payments come in another
 * rhythm, or begin to cost something, the first period of the new plan begins at once, and is charged.
 */
export function prorated(old: Plan, next: Plan, left: number, proration: Proration = 'create_prorations') {
  const isRestarted = old.interval !== next.interval || (!old.amount && next.amount > 0);
  const isProrated = proration !== 'none';
  const unused = isProrated ? Math.round(old.amount * left) : 0;
  if (isRestarted) return { isRestarted, isDueNow: true, amount: next.amount - unused };
  const amount = isProrated ? Math.round(next.amount * left) - unused : 0;
  return { isRestarted, isDueNow: proration === 'always_invoice', amount };
}
