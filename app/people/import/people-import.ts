import { inject } from '@angular/core';
import type { CatalogueGroup } from '#domain/groups';
import { type PersonSought, haveSameName, isGarbled, whoIs } from '#domain/people-search';
import { isRole } from '#domain/roles';
import { textOf } from '#domain/encoding';
import { type UserRecord, fullName, hasAccount } from '#domain/user-records';
import { fitting } from '../../accounts/people-sought';
import { AuthService } from '../../core/auth.service';
import type { GivenRole } from '../../core/cloud-operations';
import { PaymentService } from '../../core/payment.service';
import { environment } from '../../environment';
import { DATABASE } from '../../platform/hosts';
import { accountFor, newImportUser } from '../account-for';
import type { ImportedPerson } from './people-table';

interface ImportOptions {
  updateExisting: boolean;
  groups: readonly CatalogueGroup[];
  /** The roles among these come here: they take a password, once for the whole list. */
  given: GivenRole[];
}

/**
 * Brings in somebody from a list, with everything that it says of them. Who is here already keeps their number and their names, but for
 * those that a list had garbled.
 */
export function peopleImport() {
  const auth = inject(AuthService);
  const database = inject(DATABASE);
  const payments = inject(PaymentService);

  const findUsers = async (sought: PersonSought) => {
    const users = database.collection<UserRecord>('users').limit(20);
    const conditions = whoIs(sought);
    return conditions.length ? fitting(users, conditions).get() : [];
  };

  async function join(uid: string, email: string | null, { groups, given }: ImportOptions, batch = database.batch()) {
    for (const group of groups) if (!isRole(group.id)) batch.set(`users/${uid}/groups/${group.id}`, { ...group, import: true });
    await batch.commit();
    given.push(...groups.flatMap(({ id }) => (isRole(id) ? [{ uid, role: id, email }] : [])));
  }

  async function updateUser(uid: string, { email, firstName, lastName, phone, photo }: ImportedPerson, options: ImportOptions) {
    const record = await database.doc<UserRecord>(`users/${uid}`).get();
    if (!record) throw new Error('This account has no record any more.');
    const isNamed = record.firstName || record.lastName || !(firstName || lastName);
    const changes = {
      ...(!isNamed && { firstName, lastName }),
      ...(firstName && isGarbled(record.firstName) && { firstName }),
      ...(lastName && isGarbled(record.lastName) && { lastName }),
      ...(!record.phone && phone && { phone }),
      ...(photo && { photo }),
      // With it they get an account
      ...(!hasAccount(record) && !record.email && email && { email }),
    };
    await join(uid, email, options, database.batch().update(`users/${uid}`, changes));
  }

  function addLocalUser({ firstName, lastName, phone, photo }: ImportedPerson, options: ImportOptions) {
    const activeLocation = auth.getCurrentActiveLocationLid();
    if (!activeLocation) throw new Error('There is no location yet that people could belong to.');
    const uid = database.newId();
    const record = {
      id: uid,
      uid,
      firstName,
      lastName,
      phone,
      photo: photo ?? environment.defaultProfileImage,
      activeLocation,
      email: null,
      validatedEmail: false,
      passwordUnknown: false,
      noAuth: true,
      import: true,
      source: 'import',
      signedUp: new Date(),
      lastPurchase: null,
      lastActive: null,
      stripeCustomerId: null,
    };
    return join(uid, null, options, database.batch().set(`users/${uid}`, record));
  }

  async function addWithAccount(email: string, person: ImportedPerson, options: ImportOptions) {
    const { phone, photo, firstName, lastName } = person;
    const names = { displayName: fullName(person) || null, firstName, lastName };
    const told = { ...names, email, phoneNumber: phone, photoUrl: photo, activeLocation: auth.getCurrentActiveLocationLid() };
    const { uid, isNew } = await accountFor(payments, { ...newImportUser(), ...told }, 'csv');
    if (!isNew) await updateUser(uid, person, options);
    else if (options.groups.length) await join(uid, email, options);
  }

  /** Whom a lost connection has cut off half way. The next try finds them here already, and still has to put them into their segments. */
  const begun = new Set<string>();

  return async (person: ImportedPerson, options: ImportOptions): Promise<'imported' | 'existing'> => {
    const { email, phone } = person;
    const row = textOf(person);
    const [byEmail, byPhone] = await Promise.all([findUsers({ email }), findUsers({ phone })]);
    // A family may share one number. Each has a name of their own, and an address or none
    const fitting = byPhone.filter((one) => (!email || !one.email) && haveSameName(one, person));
    const garbled = fitting.filter((one) => isGarbled(fullName(one)));
    // Which of several it is, their names don't tell any more
    const alike = garbled.length > 1 ? fitting.filter((one) => !garbled.includes(one)) : fitting;
    const named = alike.filter((one) => fullName(one) && fullName(person));
    // An address opens all that its record has, so a number alone doesn't say whose it is
    const found = [...byEmail, ...(email || named.length ? named : alike)];
    const known = found.find(hasAccount) ?? found[0];
    if (known) {
      if (options.updateExisting || begun.has(row)) await updateUser(known.uid, person, options);
      begun.delete(row);
      return 'existing';
    }
    begun.add(row);
    await (email ? addWithAccount(email, person, options) : addLocalUser(person, options));
    begun.delete(row);
    return 'imported';
  };
}
