import type { Data } from '#domain/documents';
import { hasOtherAnswers } from '#domain/forms/received';
import { type StatusStep, type Stepped, stepLists } from '#domain/status-steps';
import { nameOf } from '#domain/user-records';
import type { Business, Change } from '../business.ts';
import { mayCauseMail, messageTo } from '../messages/member-message.ts';
import { handOnNews } from './handed-on.ts';
import { followRenamedSteps } from './renamed-steps.ts';
import { isFollowed, tellStaff } from './tell-staff.ts';

interface StatusKind {
  /** What staff read when there is a new one, or a corrected one, and what they call it. */
  news(record: Data, before: Data | null): string;
  isCorrected?(before: Data, after: Data): boolean;
  about(record: Data): unknown[];
  staffRoute: string;
  memberRoute(id: string): string;
}

const kinds: Record<Stepped, StatusKind> = {
  formSubmissions: {
    news: (_, before) => (before ? 'Form submission changed' : 'New form submission'),
    isCorrected: hasOtherAnswers,
    about: ({ form, name }) => [form?.name, name],
    staffRoute: '/form-review',
    memberRoute: (id) => `/myforms/form-submission-detail?id=${id}`,
  },
  orders: {
    news: () => 'New order',
    about: (order) => [nameOf(order)],
    staffRoute: '/purchases/manager',
    memberRoute: () => '/purchases',
  },
  subscriptionPayments: {
    news: ({ status }) => (status === 'failed' ? 'Subscription payment failed' : 'New subscription payment'),
    about: ({ subscribable, subscription }) => [subscribable?.title, nameOf(subscription ?? {})],
    staffRoute: '/subscriptions/subscription-payment-manager',
    memberRoute: () => '/subscriptions',
  },
};

/** Of payments that the card service told so much later, or was asked about, nobody hears any more. */
const longestWay = 3 * 24 * 60 * 60 * 1000;

/** Whoever has a subscription hears of a refused payment from `payments/arrears.ts`, once, and only while it is unpaid. */
const isToldThere = ({ before, after }: Change) => !before && after?.['status'] === 'failed' && !!after['subscription']?.id;

const isOld = ({ before, after, time }: Change) => {
  const date: unknown = !before && after?.['invoice'] && after['date'];
  return date instanceof Date && date.getTime() < time.getTime() - longestWay;
};

/** Status changes: tells members how their order, payment or form gets on, and staff that there is a new one. */
export async function addStatuses(business: Business) {
  const { documents, outbox } = business;
  const isRenaming = followRenamedSteps(business);

  for (const kind of Object.keys(kinds) as Stepped[]) {
    const { news, isCorrected, about, staffRoute, memberRoute } = kinds[kind];
    const stepOf = ({ status }: Data): StatusStep | undefined =>
      documents.read(stepLists[kind].settings)?.[stepLists[kind].field]?.find(({ name }: StatusStep) => name === status);

    const tellStep = async ({ before, after }: Change) => {
      const uid = after?.['uid'] ?? after?.['subscription']?.uid;
      const step = uid && stepOf(after!);
      if (!step?.notify || !step.notificationMessage) return;
      if (!before && !mayCauseMail(business, business.accounts.byId(uid)?.email ?? uid)) return;
      const message = messageTo(business, uid, step.notificationMessage, memberRoute(after!['id']));
      if (message) await outbox.send(message);
    };
    const hasMoved = (change: Change) => {
      const { before, after } = change;
      if (isRenaming()) return false;
      return !!after && after['status'] !== before?.['status'] && !!stepOf(after)?.notify && !isOld(change) && !isToldThere(change);
    };
    documents.react(`${kind}-step`, `${kind}/{id}`, tellStep, hasMoved);

    const tellNews = async ({ before, after }: Change) => {
      const text = about(after!).filter(Boolean).join(' – ').slice(0, 200);
      const location: string = after!['location'];
      const by: string | undefined = after!['uid'] ?? after!['subscription']?.uid;
      // Whoever hears of it may be working at another one
      const route = `${staffRoute}?location=${encodeURIComponent(location)}`;
      await tellStaff(business, location, { title: news(after!, before), text, data: { route } }, { by });
    };
    const isNews = (change: Change) => {
      const { before, after } = change;
      return !!after && (!before || !!isCorrected?.(before, after)) && isFollowed(documents, after['location']) && !isOld(change);
    };
    documents.react(`${kind}-news`, `${kind}/{id}`, tellNews, isNews);
  }

  await handOnNews(business);
}
