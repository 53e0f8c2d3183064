/*
 * Turns one due reminder into the document writes and outgoing messages it calls for.
 * createChannels binds this to one business, hooks a correction into its outbox and returns
 * remind, which picks the channels, asks each for its effect and merges the results. The caller
 * gets the writes, the messages, the adaptive channel that was used and whether nobody was
 * reached. A channel answers null when it can do nothing, while a text refused for its limit is
 * marked apart, so that push or mail can take its place.
 */
import { startsNews } from '#domain/automations';
import { type Write, newId } from '#domain/documents';
import { emailPath, twilioPath } from '#domain/integrations';
import { type Channel, type ReminderRecord, channels, ownTextsADay, toMember } from '#domain/reminders';
import { isRole } from '#domain/roles';
import { segmentsPath } from '#domain/segments';
import { newStaffTask } from '#domain/staff-tasks';
import { type UserRecord, fullName, nameOf } from '#domain/user-records';
import { webhooksPath } from '#domain/webhooks';
import type { Business, Message } from '../business.ts';
import { saidByNow } from '../automations/rules.ts';
import { canMail } from '../messages/email.ts';
import { newsReaders } from '../notifications/news-readers.ts';
import { canText } from '../messages/sms.ts';
import { phoneOf } from '../messages/phone-of.ts';
import { allowsPush, mayCauseMail, pushOrMail, showsPush } from '../messages/member-message.ts';
import { joining } from '../segments/joining.ts';
import { limitTexts } from './text-limits.ts';

const hour = 60 * 60 * 1000;

interface Effect {
  writes?: Write[];
  messages?: Message[];
  /** Of a text that has to go another way. */
  isRefused?: boolean;
}

/** Whether somebody on the staff has written it, or has started its rule by hand. */
const isFromStaff = ({ ownWords, addedBy, automationTrigger }: ReminderRecord) =>
  ownWords === false || (!ownWords && (addedBy === 'staff' || automationTrigger === 'manual'));

/** The channels of reminders: push, mail, SMS, task, webhook, segment. */
export async function createChannels(business: Business) {
  const { documents, accounts, settings } = business;
  const refusalOf = await limitTexts(business);
  const { refuses } = newsReaders(business);
  const personOf = (uid: string) => (documents.read(`users/${uid}`) ?? {}) as Partial<UserRecord>;

  /** Members choose their phone number themselves, so texts they wrote are limited (spam). */
  function ownText(uid: string, now: Date): Write[] | null {
    // Times 24 hours old or older drop out, so the list stays short and the allowance frees up
    // text by text. Null means it is used up. Otherwise the returned write adds now to the times,
    // and the text counts only if the caller passes that write on.
    const path = `users/${uid}/sent/texts`;
    const times: Date[] = documents.read(path)?.['times'] ?? [];
    const recent = times.filter((time) => time.getTime() > now.getTime() - 24 * hour);
    return recent.length < ownTextsADay ? [{ type: 'set', path, data: { times: [...recent, now] } }] : null;
  }

  /** Members choose their address themselves too, so what they wrote goes only where it is confirmed to be theirs. */
  function addressOf(reminder: ReminderRecord): string | null | undefined {
    const { uid, ownWords, automation, automationTrigger } = reminder;
    const account = accounts.byId(uid);
    // Own words need a confirmed account address and never fall back to the user record, as the
    // other branch does when the account has no address.
    const address = ownWords ? (account?.emailVerified ? account.email : null) : (account?.email ?? personOf(uid).email);
    if (address && automation && startsNews.includes(automationTrigger) && refuses(address)) return null;
    return address && (isFromStaff(reminder) || mayCauseMail(business, address)) ? address : null;
  }

  const inApp = ({ uid, title, message, route }: ReminderRecord): Message => ({
    kind: 'push',
    to: uid,
    title: title || settings.appName,
    text: message ?? '',
    data: { route },
  });

  const byPushOrMail = (reminder: ReminderRecord) => {
    const { uid, title, message: description, route } = reminder;
    return pushOrMail(business, uid, { title, description, route }, addressOf(reminder));
  };

  type Said = Pick<ReminderRecord, 'title' | 'message'>;
  const subjectOf = ({ title }: Said) => title || settings.appName;
  const textIn = {
    email: ({ title, message }: Said) => message || title || '',
    sms: ({ title, message }: Said) => [title, message].filter(Boolean).join('\n'),
  };

  const stepOf = (reminder: ReminderRecord) => {
    const { automation, listMark } = reminder;
    const said = saidByNow(documents, reminder);
    // Spread into a message, a falsy result adds nothing, so a reminder without current words of
    // an automation gets no step and the correction below leaves it alone.
    return said && { step: { automation: automation!, listMark: listMark!, title: said.title, message: said.message } };
  };

  /** A message may wait until its service works again, and staff correct its automation meanwhile. */
  business.outbox.correct((message) => {
    const step = 'step' in message ? message.step : null;
    const now = step && saidByNow(documents, step);
    if (!now || (message.kind !== 'email' && message.kind !== 'sms')) return message;
    // The words as first sent are looked for at the start of the text and swapped for the current
    // ones: with "Hi" now "Hello", "Hi, bye" becomes "Hello, bye". An empty beginning would match
    // any text, so then the text stays, as it does when it starts otherwise.
    const [before, after] = [step, now].map(textIn[message.kind]) as [string, string];
    // more may follow, as how to unsubscribe
    const text = before && message.text.startsWith(before) ? after + message.text.slice(before.length) : message.text;
    if (message.kind === 'sms') return { ...message, text };
    const { template: _, ...letter } = message;
    return { ...letter, subject: subjectOf(now), text, ...(now.emailTemplateId && { template: now.emailTemplateId }) };
  });

  /** Null where it can't reach the member. */
  const ways: Record<Channel, (reminder: ReminderRecord, now: Date) => Effect | null> = {
    push(reminder, now) {
      // Staff chose the way of each step of an automation.
      const isPushAlone = !!reminder.automation || reminder.email;
      const message = (isPushAlone ? null : byPushOrMail(reminder)) ?? inApp(reminder);
      // The device may be gone
      const next = reminder.adaptive && reminder.adaptivePriorities.includes('email') ? ways.email(reminder, now)?.messages?.[0] : null;
      return { messages: [next ? ({ ...message, otherwise: next } as Message) : message] };
    },

    email(reminder) {
      const { templateId } = reminder;
      const to = addressOf(reminder);
      if (!to) return null;
      const letter = { to, subject: subjectOf(reminder), text: textIn.email(reminder), ...(templateId && { template: templateId }) };
      return { messages: [{ kind: 'email', ...letter, ...stepOf(reminder) }] };
    },

    sms(reminder, now) {
      const { uid, ownWords } = reminder;
      const to = phoneOf({ documents }, uid);
      // Without a phone number this is falsy, as it is when the allowance is used up. An empty
      // list is truthy, so words that aren't the member's own pass with nothing to count.
      const writes = to && (ownWords ? ownText(uid, now) : []);
      if (!writes) return null;
      const refusal = isFromStaff(reminder) ? null : refusalOf(reminder, to);
      // The write from ownText is left out here, so a refused text uses up none of the member's
      // own allowance.
      if (refusal) return { writes: refusal, isRefused: true };
      return { writes, messages: [{ kind: 'sms', to, text: textIn.sms(reminder), ...stepOf(reminder) }] };
    },

    // The hours count from the run: 2 at 09:00 gives 11:00, and null or 0 makes the task due at
    // once.
    task({ uid, taskText, taskDueHours }, now) {
      const person = personOf(uid);
      const task = {
        ...newStaffTask(),
        name: taskText,
        dueTime: new Date(now.getTime() + (taskDueHours || 0) * hour),
        userName: nameOf(person),
        userImage: person.photo ?? null,
      };
      return { writes: [{ type: 'set', path: `users/${uid}/staffTasks/${newId()}`, data: task }] };
    },

    webhook({ uid, webhookId }) {
      if (!webhookId || !documents.read(`${webhooksPath}/${webhookId}`)?.['url']) return null;
      const person = personOf(uid);
      const { firstName = '', lastName = '', email = '', phone = '' } = person;
      return {
        messages: [{ kind: 'webhook', to: webhookId, text: JSON.stringify({ name: fullName(person), firstName, lastName, email, phone }) }],
      };
    },

    /** Never adds or removes roles. */
    grouper({ uid, grouperOperation, grouperUserGroupId: id }) {
      if (!id || isRole(id) || !documents.read(`${segmentsPath}/${id}`)) return null;
      return {
        writes: grouperOperation === 'remove' ? [{ type: 'delete', path: `users/${uid}/groups/${id}` }] : joining(documents, uid, [id]),
      };
    },
  };

  /** Whether a channel has a provider. Otherwise the message would only stay in the outbox. */
  const waysOut: Partial<Record<Channel, (reminder: ReminderRecord) => boolean>> = {
    // Channels without an entry, such as task and webhook, count as open when remind filters the
    // priorities.
    push: ({ uid }) => allowsPush(business, uid),
    email: ({ templateId, title, message }) => canMail(settings, documents.read(emailPath), !!templateId && !title && !message),
    sms: () => canText(documents.read(twilioPath)),
  };

  // A webhook doesn't count as reaching the member and has no entry in waysOut, so its kind is
  // ruled out before the call. A push also counts when the mail it carries could go.
  const reaches = (reminder: ReminderRecord, message: Message): boolean =>
    (message.kind !== 'webhook' && waysOut[message.kind]!(reminder)) ||
    (message.kind === 'push' && !!message.otherwise && reaches(reminder, message.otherwise));

  /**
   * The effects of a reminder now. An adaptive one uses only the first channel that reaches the member. What doesn't go to their devices
   * shows in the open app as well.
   */
  return function remind(reminder: ReminderRecord, now: Date) {
    const wanted = reminder.adaptive
      ? reminder.adaptivePriorities.filter((channel) => waysOut[channel]?.(reminder) ?? true)
      : channels.filter((channel) => reminder[channel]);
    const effects: Effect[] = [];
    let adaptiveModeRun = null;
    for (const channel of wanted) {
      const effect = ways[channel]?.(reminder, now);
      if (!effect) continue;
      effects.push(effect);
      // A refused text keeps its writes among the effects but doesn't end the adaptive search, so
      // the next channel gets its turn.
      if (!reminder.adaptive || effect.isRefused) continue;
      adaptiveModeRun = channel;
      break;
    }
    const messages = effects.flatMap(({ messages = [] }) => messages);
    const isSaid = messages.some(({ kind }) => kind !== 'webhook');
    // Only when no other channel says anything does push or mail replace a refused text. With sms
    // and email both on, the email is enough.
    const instead = !isSaid && effects.some(({ isRefused }) => isRefused) && byPushOrMail(reminder);
    if (instead) messages.push(instead);
    // The full priorities are looked at, not the filtered ones, so a reminder whose channels to
    // the member are all closed can still be reported as reaching nobody.
    const isToMember = toMember.some((channel) => (reminder.adaptive ? reminder.adaptivePriorities : wanted).includes(channel));
    const { uid } = reminder;
    const isInApp = messages.some(({ kind }) => kind === 'push') || !showsPush(business, uid) || allowsPush(business, uid);
    if (isToMember && !isInApp) messages.push(inApp(reminder));
    // A task chosen adaptively counts as success, while a push that merely shows in the open app
    // does not, since reaches asks allowsPush.
    return {
      writes: effects.flatMap(({ writes = [] }) => writes),
      messages,
      adaptiveModeRun,
      reachedNobody: isToMember && !adaptiveModeRun && !messages.some((message) => reaches(reminder, message)),
    };
  };
}
