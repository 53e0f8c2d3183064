import type { Data } from '#domain/documents';
import { stripePublishablePath, stripeSecretPath } from '#domain/integrations';
import { isTestKey } from '#domain/test-cards';
import type { Business } from '../business.ts';

/** Whether these are keys of an account at the card service. The test mode has one of its own. */
export const areReal = (keys: Data | null): boolean => !!keys?.['publishableKey'] && !isTestKey(keys['publishableKey']);

/** Asks the card service something at each start, each day, and when staff have entered other keys, as they may be of another account. */
export async function eachDay(
  { clock, documents, jobs }: Pick<Business, 'clock' | 'documents' | 'jobs'>,
  kind: string,
  ask: () => Promise<void>,
) {
  documents.guard(stripeSecretPath, ({ after }) => {
    if (after) void jobs.schedule({ kind, key: '', at: clock.now() });
  });
  await jobs.daily(kind, async () => {
    if (documents.read(stripePublishablePath)?.['publishableKey']) await ask();
  });
}
