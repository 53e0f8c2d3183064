/** Orders, submissions and payments go through steps that staff define. A record carries the name of its step in `status`. */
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

type Steps = readonly Pick<StatusStep, 'name'>[] | null | undefined;

export const firstStatus = (steps: Steps): string | null => steps?.[0]?.name ?? null;

/** The step that follows. Null after the last one, and where the status is no step any more: all that is left is the archive. */
export function nextStatus(steps: Steps, status: string | null | undefined): string | null {
  const at = steps?.findIndex(({ name }) => name === status) ?? -1;
  return at < 0 ? null : (steps?.[at + 1]?.name ?? null);
}

/** How many records stand at each step. */
export const statusCounts = (steps: Steps, records: readonly { status?: string | null }[]): number[] =>
  (steps ?? []).map(({ name }) => records.filter(({ status }) => status === name).length);
