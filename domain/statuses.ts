/** One step of the way that orders, answers to forms and payments of subscriptions go. Records keep the name of theirs. */
export interface StatusStep {
  /** In lower case. */
  name: string | null;
  description: string | null;
  /** Tells the person whose record reaches it. */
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
