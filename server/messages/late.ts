import { dateText } from '#domain/dates';
import { longestText, textProblem, twilioPath } from '#domain/integrations';
import { type LocationRecord, defaultOf, locationsPath } from '#domain/locations';
import { escape } from '#domain/markup';
import { isLate } from '#domain/notifications';
import type { Business, Message } from '../business.ts';
import { emailLayout } from './email-layout.ts';

/** "Your class begins in an hour" may arrive the next day: a mail or SMS that is late says when it was written. */
export function dated({ documents, clock }: Pick<Business, 'documents' | 'clock'>, message: Message, time: Date): Message {
  if (!['email', 'sms'].includes(message.kind) || !isLate(time, clock.now())) return message;
  const locations = documents.query({ collection: locationsPath, where: [], order: [] }) as LocationRecord[];
  const when = dateText(time, defaultOf(locations)?.openingHoursTz, undefined, clock.now());
  const note = `This was written on ${when}, and couldn't be sent until now.`;
  const text = [message.text, note].filter(Boolean).join('\n\n');
  // Late is better than too long
  if (message.kind === 'sms' && textProblem(longestText(documents.read(twilioPath) ?? {}), text)) return message;
  return { ...message, text, ...('html' in message && message.html && { html: message.html + emailLayout(escape(note)) }) } as Message;
}
