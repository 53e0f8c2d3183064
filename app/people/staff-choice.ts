import { type Signal, computed, inject, resource } from '@angular/core';
import { type SegmentRecord, segmentsPath } from '#domain/segments';
import { type PersonRecord, type UserRecord, nameOf } from '#domain/user-records';
import { type Live, live } from '../core/live';
import { PaymentService } from '../core/payment.service';
import { PeopleService } from '../core/people.service';
import type { Choice } from '../kit/field-rows';
import { DATABASE } from '../platform/hosts';
import { peopleBehind } from '../segments/staff/people-searches';

type StaffTeam = SegmentRecord & { id: string };

export interface StaffChoice {
  /** Segments that are teams of staff. */
  readonly teams: Live<StaffTeam[]>;
  /** The people of the chosen team by name, or of all staff as long as there are no teams. None until a team is chosen. */
  readonly people: Signal<readonly UserRecord[]>;
  readonly loading: Signal<boolean>;
  readonly error: Signal<Error | undefined>;
  /** The same for a row or field with choices. "None" takes the choice back. */
  readonly teamChoices: () => Choice[] | null;
  readonly peopleChoices: () => Choice[] | null;
}

interface Chosen {
  team(): string | null | undefined;
  /** Who is chosen by now stays among the choices, also from another team. */
  chosen?(): readonly (string | null | undefined)[];
  offered?(person: UserRecord): boolean;
}

const none: Choice = { value: null, label: 'None' };

/**
 * A team, then one of its people. What arrives late for a team that was chosen before is dropped.
 *
 *     private readonly staff = staffChoice({
 *       team: () => this.draft.record().teamOwnerId,
 *       chosen: () => [this.draft.record().staffOwnerId],
 *     });
 *     { label: 'Team Owner', key: 'teamOwnerId', control: 'choice', choices: this.staff.teamChoices },
 *     { label: 'Staff Owner', key: 'staffOwnerId', control: 'choice', choices: this.staff.peopleChoices },
 */
export function staffChoice({ team, chosen = () => [], offered = () => true }: Chosen): StaffChoice {
  const [cloud, database, known] = [inject(PaymentService), inject(DATABASE), inject(PeopleService)];
  const teams = live(() => database.collection<StaffTeam>(segmentsPath).where('appTeam', '==', true), []);
  const found = resource({
    params: () => team() || (teams.loading() || teams().length ? undefined : 'staff'),
    loader: ({ params }) => peopleBehind(cloud, cloud.getUsersByGroup(params)),
  });
  const people = computed(() => (found.hasValue() ? found.value().filter(offered) : []));
  const asChoice = (person: PersonRecord & { email?: string }): Choice => ({
    value: person.uid,
    label: nameOf(person),
  });

  return {
    teams,
    people,
    loading: found.isLoading,
    error: found.error,
    teamChoices: () => (teams.loading() ? null : [...teams().map(({ id, name }) => ({ value: id, label: name || 'unnamed' })), none]),
    peopleChoices() {
      if (teams.loading() || found.isLoading()) return null;
      const others = new Set(chosen().filter((uid) => !!uid && !people().some((person) => person.uid === uid)));
      return [...people(), ...known.byId([...others] as string[])].map(asChoice).concat(none);
    },
  };
}
