import { type WithElementId, withElementIds } from './element-ids.ts';

/**
 * Status steps (workflow) of orders, submissions and payments, defined by staff. A record has the name of its step in `status`, and follows
 * when staff change it (`server/statuses/renamed-steps.ts`).
 */
export interface StatusStep {
  /** In lower case. */
  name: string | null;
  description: string | null;
  /** Whoever the record belongs to gets the message when it reaches the step. */
  notify: boolean;
  notificationMessage: string | null;
  printable: boolean;
  printAutoOnAdvance: boolean;
  printTemplateHeaderHtml: string | null;
  printTemplateProductHtml: string | null;
  printTemplateOptionHtml: string | null;
}

export const newStatusStep = (name: string | null = null): StatusStep => ({
  name,
  description: null,
  notify: false,
  notificationMessage: null,
  printable: false,
  printAutoOnAdvance: false,
  printTemplateHeaderHtml: null,
  printTemplateProductHtml: null,
  printTemplateOptionHtml: null,
});

/**
 * The records that go through steps, and the field of a settings document that lists these. The location's staff display
 * record counts under the same name how many records stand at each.
 */
export const stepLists = {
  formSubmissions: { settings: 'forms/formSettings', field: 'formStatus' },
  orders: { settings: 'checkoutSettings/checkoutSettings', field: 'orderStatus' },
  subscriptionPayments: { settings: 'subscribables/subscribables', field: 'subscriptionPaymentStatus' },
} as const;

export type Stepped = keyof typeof stepLists;

export type Steps = readonly Pick<StatusStep, 'name'>[] | null | undefined;

export const firstStatus = (steps: Steps): string | null => steps?.[0]?.name ?? null;

/** The step that follows; null where the record is done, and goes to the archive. A step that is no more leads to the first. */
export function nextStatus(steps: Steps, status: string | null | undefined): string | null {
  const at = steps?.findIndex(({ name }) => name === status) ?? -1;
  return steps?.[at + 1]?.name ?? null;
}

type MarkedSteps = readonly (Pick<StatusStep, 'name'> & WithElementId)[] | null | undefined;

/**
 * What steps were called, and what they are called now. A step keeps its mark, also where names are swapped. Of several with one name, the
 * first has the records.
 */
export function renamedSteps(before: MarkedSteps, after: MarkedSteps): [from: string, to: string][] {
  const names = new Map<string, string>();
  for (const { name, listMark } of withElementIds(before ?? [])) {
    const now = after?.find((step) => step.listMark === listMark)?.name;
    if (name && now && !names.has(name)) names.set(name, now);
  }
  return [...names].filter(([from, to]) => from !== to);
}

/** How many records stand at each step. */
export const statusCounts = (steps: Steps, records: readonly { status?: string | null }[]): number[] =>
  (steps ?? []).map(({ name }) => records.filter(({ status }) => status === name).length);
