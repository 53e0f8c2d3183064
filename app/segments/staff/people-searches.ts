/*
 * Describes the searches with which staff find people: for each its titles, the fields to fill in
 * and how the answers become a list of users. All of them share one question object, from which
 * each reads just the fields it needs. Most searches get uids from the cloud and exchange them for
 * user records, while the one for the last purchase queries the records directly. Either way the
 * people come out sorted by name.
 */
import { inject } from '@angular/core';
import { type Observable, firstValueFrom } from 'rxjs';
import { features } from '#domain/collections';
import { dayjs } from '#domain/dates';
import { type UserRecord, nameOf } from '#domain/user-records';
import { PaymentService } from '../../core/payment.service';
import type { FieldRow } from '../../kit/field-rows';
import { groupChoices } from '../../kit/group-choices';
import { recordChoices } from '../../kit/record-choices';
import { DATABASE } from '../../platform/hosts';

/** What staff look for. */
export const newQuestion = () => ({
  gid: null as string | null,
  days: 100,
  contentId: null as string | null,
  engagementTime: 0,
  engagementDate: null as Date | null,
  rewardId: null as string | null,
  lowerNumber: 0,
  upperNumber: 10,
});

/**
 * Derived from the starting values, so a field added there is known to the rows and to find as
 * well.
 */
type Question = ReturnType<typeof newQuestion>;

interface PeopleSearch {
  /** What the page is called. */
  title: string;
  /** What the search button looks for. */
  heading?: string;
  rows: readonly FieldRow<Question>[];
  find(question: Question): Promise<UserRecord[]>;
}

const days: FieldRow<Question> = { label: 'Days', key: 'days', control: 'number', placeholder: '0' };

const byName = (people: readonly UserRecord[]) => {
  return people.toSorted((a, b) => nameOf(a).localeCompare(nameOf(b)));
};

/**
 * Takes the first list of uids that arrives and ignores later ones. If either request fails, or
 * ends without a value, the promise rejects, and the caller has to deal with it.
 */
export async function peopleBehind(cloud: PaymentService, uids: Observable<string[]>): Promise<UserRecord[]> {
  const found = await firstValueFrom(uids);
  // Without uids the second request is spared and the result is an empty list.
  return found.length ? byName(await firstValueFrom(cloud.exchangeUidsForUsers(found))) : [];
}

/** The ways to find people, by the beginning of their page's address. */
export function peopleSearches(): Record<string, PeopleSearch> {
  // These need an injection context, so peopleSearches has to be called while something is being
  // created, not later from a click.
  const cloud = inject(PaymentService);
  const database = inject(DATABASE);

  const named = (uids: Observable<string[]>) => peopleBehind(cloud, uids);

  return {
    usergroups: {
      title: 'Segment',
      rows: [{ label: 'Segment', key: 'gid', control: 'choice', search: true, placeholder: 'Choose', choices: groupChoices() }],
      // The gid is null in a new question and isn't checked here, so a segment has to be chosen
      // before this is called. The same goes for contentId and rewardId below.
      find: ({ gid }) => named(cloud.getUsersByGroup(gid!)),
    },
    timeInactiveAnalysis: {
      title: 'Time inactive',
      heading: 'Users inactive within',
      rows: [days],
      // Number makes a number of whatever the field holds; a field that was emptied counts as 0.
      find: ({ days }) => named(cloud.getUsersLastActiveBefore(Number(days))),
    },
    lastPurchaseAnalysis: {
      title: 'Last purchase',
      heading: 'No purchase within',
      rows: [days],
      async find({ days }) {
        // The limit moves with the present moment: 100 days give the time exactly 100 days ago,
        // and those whose last purchase is earlier are found.
        const since = dayjs().subtract(Number(days), 'day').toDate();
        return byName(await database.collection<UserRecord>('users').where('lastPurchase', '<', since).get());
      },
    },
    contentEngagement: {
      title: 'Content engagement',
      heading: 'Engagement with',
      rows: [
        {
          label: 'Content',
          key: 'contentId',
          control: 'choice',
          search: true,
          placeholder: 'Choose',
          choices: recordChoices(features.pages.items),
        },
        { label: 'After date', key: 'engagementDate', control: 'date' },
        { label: 'Exceeding time (seconds)', key: 'engagementTime', control: 'number', placeholder: '0' },
      ],
      find: ({ contentId, engagementTime, engagementDate }) =>
        named(cloud.getUsersEngagement(contentId!, Number(engagementTime), engagementDate)),
    },
    rewardActivity: {
      title: 'Counters',
      rows: [
        {
          label: 'Program',
          key: 'rewardId',
          control: 'choice',
          search: true,
          placeholder: 'Choose',
          choices: recordChoices(features.counters.items),
        },
        { label: 'Lower limit (>=)', key: 'lowerNumber', control: 'number', placeholder: '0' },
        { label: 'Upper limit (=<)', key: 'upperNumber', control: 'number', placeholder: '0' },
      ],
      find: ({ rewardId, lowerNumber, upperNumber }) => named(cloud.getUsersRewards(rewardId!, Number(lowerNumber), Number(upperNumber))),
    },
    cartItemAnalysis: {
      title: 'Abandoned cart',
      heading: 'Users with products in cart',
      rows: [],
      // Has no rows and reads nothing from the question, so it can run at once.
      find: () => named(cloud.getUsersCart()),
    },
  };
}
