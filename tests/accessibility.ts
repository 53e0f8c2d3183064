import axe from 'axe-core';
import type { Person } from './person.ts';

/** Browsers let keys scroll a long text that has nothing else to focus. */
const rules = { 'scrollable-region-focusable': { enabled: false } };

/** What keeps people out who can't see, hear or point well, in words that lead to it: on the whole screen, or in a part of it. */
export async function barriers({ page }: Person, part = 'html'): Promise<string[]> {
  if (!(await page.evaluate(() => 'axe' in globalThis))) await page.evaluate(axe.source);
  const violations = await page.evaluate(
    async ([part, rules]) => {
      const { run } = (globalThis as unknown as { axe: typeof axe }).axe;
      return (await run(part, { rules, resultTypes: ['violations'], preload: false, iframes: false })).violations;
    },
    [part, rules] as const,
  );
  return violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .flatMap(({ help, nodes }) => nodes.map(({ target, failureSummary }) => `${help}: ${target.join(' ')} ${failureSummary}`));
}
