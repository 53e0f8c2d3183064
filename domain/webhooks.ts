export const webhooksPath = 'config/tuvo/webhooks';

/** `config/tuvo/webhooks/{id}`, as far as members know of it. Automations and reminders call those of the asset "reminder". */
export interface WebhookName {
  id: string;
  name: string | null;
  asset: string | null;
}
