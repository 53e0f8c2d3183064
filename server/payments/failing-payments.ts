import { stripeSecretPath } from '#domain/integrations';
import { type Business, CallError } from '../business.ts';
import { accountOf } from './try-keys.ts';

const job = 'whether card payments work';
const minute = 60_000;

/**
 * Staff see on their dashboard that nobody can pay by card, until that works again. Gives what hears each answer of the card service: its
 * status, or 0 when there was none.
 */
export function watchCardService({ clock, documents, jobs, matters }: Pick<Business, 'clock' | 'documents' | 'jobs' | 'matters'>) {
  const dashboard = matters.kind('card payments');
  const about = 'all';
  const askIn = (minutes: number) => jobs.schedule({ kind: job, key: '', at: new Date(clock.now().getTime() + minutes * minute) });

  async function problem(): Promise<string | null> {
    const key = String(documents.read(stripeSecretPath)?.['secretKey'] ?? '').trim();
    try {
      return !key || (await accountOf(key)) ? null : 'Stripe doesn’t take the keys of your account. Managers can replace them here.';
    } catch (error) {
      if (!(error instanceof CallError)) throw error;
      return 'Stripe can’t be reached right now. Your app goes on trying, and this goes away once it works.';
    }
  }

  jobs.handle(job, async () => {
    const line = await problem();
    if (!line) return dashboard.settle(about);
    await dashboard.raise({ about, heading: 'Nobody can pay by card', line, route: '/setupStripe' });
    await askIn(10);
  });

  return (status: number) => {
    const isRefused = status === 401;
    const isSilent = status === 0 || status >= 500;
    const stands = dashboard.stands(about);
    // A short silence is nobody's business
    if (isSilent && !stands && !jobs.waits(job, '')) void askIn(5);
    else if ((isRefused && !stands) || (!isRefused && !isSilent && stands)) void askIn(0);
  };
}
