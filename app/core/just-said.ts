/** How long the business's message takes at most, in ms. */
const soon = 15_000;
const said = new Map<unknown, number>();

/** A page says itself what somebody has just done there. The message about it, which would open `route`, needn't cover that. */
export const saysItself = (route: string) => void said.set(route, Date.now() + soon);

/** Whether a page has just said what this message says. Counts for one message. */
export function wasJustSaid(route: unknown): boolean {
  const until = said.get(route) ?? 0;
  said.delete(route);
  return until > Date.now();
}
