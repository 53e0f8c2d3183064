import { inject } from '@angular/core';
import type { CatalogueGroup } from '#domain/groups';
import { type PersonSought, haveSameName, whoIs } from '#domain/people-search';
import { type UserRecord, fullName } from '#domain/user-records';
import { LocationService } from '../../core/location.service';
import { PaymentService } from '../../core/payment.service';
import { environment } from '../../environment';
import { DATABASE } from '../../platform/hosts';
import type { Batch } from '../../platform/documents/database';
import { accountFor, newImportUser } from '../account-for';
import type { ImportedPerson } from './people-table';

interface ImportOptions {
  updateExisting: boolean;
  groups: readonly CatalogueGroup[];
}

/** Brings in somebody from a list, with everything that it says of them. Who is here already keeps their names and their number. */
export function peopleImport() {
  const database = inject(DATABASE);
  const locations = inject(LocationService);
  const payments = inject(PaymentService);

  const findUsers = async (sought: PersonSought) => {
    const users = database.collection<UserRecord>('users').limit(20);
    const conditions = whoIs(sought);
    return conditions.length ? conditions.reduce((query, { field, op, value }) => query.where(field, op, value), users).get() : [];
  };

  const joining = (uid: string, groups: readonly CatalogueGroup[], batch: Batch = database.batch()) =>
    groups.reduce((joined, group) => joined.set(`users/${uid}/groups/${group.id}`, group), batch);

  async function updateUser(uid: string, { firstName, lastName, phone, photo }: ImportedPerson, groups: readonly CatalogueGroup[]) {
    const record = await database.doc<UserRecord>(`users/${uid}`).get();
    if (!record) throw new Error('This account has no record any more.');
    const isNamed = record.firstName || record.lastName || !(firstName || lastName);
    const changes = { ...(!isNamed && { firstName, lastName }), ...(!record.phone && phone && { phone }), ...(photo && { photo }) };
    await joining(uid, groups, database.batch().update(`users/${uid}`, changes)).commit();
  }

  function addLocalUser({ firstName, lastName, phone, photo }: ImportedPerson, groups: readonly CatalogueGroup[]) {
    const activeLocation = locations.first();
    if (!activeLocation) throw new Error('There is no location yet that people could belong to.');
    const uid = database.newId();
    const record = {
      ...{ id: uid, uid, firstName, lastName, phone, photo: photo ?? environment.defaultProfileImage, activeLocation },
      ...{ email: null, validatedEmail: false, passwordUnknown: false, noAuth: true, import: true, source: 'import' },
      ...{ signedUp: new Date(), lastPurchase: null, lastActive: null, stripeCustomerId: null },
    };
    return joining(uid, groups, database.batch().set(`users/${uid}`, record)).commit();
  }

  return async (person: ImportedPerson, { updateExisting, groups }: ImportOptions): Promise<'imported' | 'existing'> => {
    const { email, phone, photo, firstName, lastName } = person;
    const [[byEmail], byPhone] = await Promise.all([findUsers({ email }), findUsers({ phone })]);
    // A family may share one number. Each has a name of their own, and an address or none
    const known = byEmail ?? byPhone.find((one) => (!email || !one.email) && haveSameName(one, person));
    if (known) {
      if (updateExisting) await updateUser(known.uid, person, groups);
      return 'existing';
    }
    if (!email) {
      await addLocalUser(person, groups);
      return 'imported';
    }
    const names = { displayName: fullName(person) || null, firstName, lastName };
    const { uid, isNew } = await accountFor(payments, { ...newImportUser(), ...names, email, phoneNumber: phone, photoUrl: photo }, 'csv');
    if (!isNew) await updateUser(uid, person, groups);
    else if (groups.length) await joining(uid, groups).commit();
    return 'imported';
  };
}
