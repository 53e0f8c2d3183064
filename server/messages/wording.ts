/*
 * Turns one notification into three messages ready for sending, which lack only the recipient. The
 * shared parts (heading, text, link) are worked out once and then arranged for push, email and
 * SMS, so the channels can't disagree. The push carries the bare route for the app, while email
 * and SMS carry a full link.
 */
import { escape } from '#domain/markup';
import { type NotificationRecord, headingOf } from '#domain/notifications';
import { linkTo } from '#domain/outside';
import type { Business, Message } from '../business.ts';
import { emailLayout, linkButton } from './email-layout.ts';

/**
 * A plain Omit on a union keeps only the fields that all its members share. The condition applies
 * it to each kind of message by itself.
 */
type Unaddressed<M = Message> = M extends Message ? Omit<M, 'to'> : never;

type Said = Pick<NotificationRecord, 'title' | 'description' | 'imageUrl' | 'route'>;

/** What a notification says on each channel, once for everybody who gets it. */
export function wordingOf(
  business: Pick<Business, 'settings' | 'url' | 'documents'>,
  notification: Said,
): Record<'push' | 'email' | 'sms', Unaddressed> {
  const { appName } = business.settings;
  const title = headingOf(notification, appName);
  const text = notification.description ?? '';
  const { imageUrl: image, route } = notification;
  const link = route && linkTo(route, business.url);
  // Drops null and empty parts, so a missing description or link leaves no blank paragraph.
  const filled = (...parts: (string | null)[]) => parts.filter((part): part is string => !!part);
  return {
    push: { kind: 'push', title, text, ...(image && { image }), ...(route && { data: { route } }) },
    email: {
      kind: 'email',
      subject: title,
      text: filled(text, link, appName).join('\n\n'),
      html: emailLayout(
        ...filled(
          `<strong style="font-size:20px">${escape(title)}</strong>`,
          image && `<img src="${escape(image)}" alt="" style="max-width:100%;border-radius:10px">`,
          escape(text).replaceAll('\n', '<br>'),
          link && linkButton(business, 'See more', link),
          escape(appName),
        ),
      ),
    },
    sms: { kind: 'sms', text: filled(title, text, link).join('\n') },
  };
}
