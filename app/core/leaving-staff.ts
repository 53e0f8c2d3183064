/*
 * Has staff decide about each endpoint with a password when somebody leaves the staff, and gathers
 * the decisions in one batch. takeOff asks and commits; mayDelete first finds out who of the given
 * people is on the staff, and hands just those to takeOff. Reading, asking and committing follow
 * each other, and the first that fails or is called off ends it with false.
 */
import { inject } from '@angular/core';
import { firstValueFrom } from 'rxjs';
import { newId } from '#domain/documents';
import { isStaff, roleIds } from '#domain/roles';
import { type UserRecord, nameOf } from '#domain/user-records';
import { type WebhookRecord, webhooksPath } from '#domain/webhooks';
import type { Batch } from '../platform/documents/database';
import { DATABASE } from '../platform/hosts';
import { Overlays } from '../platform/overlays/overlays.service';
import { AnalyticsService } from './analytics.service';
import { PaymentService } from './payment.service';
import { UiFeedbackService } from './ui-feedback.service';

/**
 * Each role is tested as if it were somebody's sole membership.
 */
const staffRoles = roleIds.filter((role) => isStaff([role]));

/**
 * Whoever knows the password of an endpoint writes like staff, from anywhere. So who takes somebody off the staff decides about each, in the
 * same batch as what takes them off, or before the account is deleted. False when that failed, of which they are told, or was called off.
 */
export function leavingStaff() {
  // Injected here because the functions returned below run later, outside the injection context.
  const analytics = inject(AnalyticsService);
  const database = inject(DATABASE);
  const feedback = inject(UiFeedbackService);
  const overlays = inject(Overlays);
  const payments = inject(PaymentService);

  const newPassword = (name: string) =>
    overlays.typed(
      `New password of “${name}”`,
      'Continue',
      { value: newId() },
      'The other system needs it, too. Until then nothing comes in from there.',
    );

  // The batch may already hold what takes the person off. It is committed here, also when there is
  // no endpoint to ask about, so callers don't commit it themselves.
  const takeOff = async (who: string, batch: Batch): Promise<boolean> => {
    let endpoints: WebhookRecord[] = [];
    // Keeps the result in the outer variable, since saved() is used just for whether it went well.
    const read = async () => (endpoints = await database.collection<WebhookRecord>(webhooksPath).where('type', '==', 'endpoint').get());
    if (!(await overlays.busy(() => feedback.saved(read())))) return false;
    // Without a password it lets nobody in
    endpoints = endpoints.filter(({ password }) => password);

    const deleted: WebhookRecord[] = [];
    // Places count from 0 and the question from 1: the second of three has place 1 and reads
    // "Endpoint 2 of 3."
    for (const [place, endpoint] of endpoints.entries()) {
      const path = `${webhooksPath}/${endpoint.id}`;
      const name = endpoint.name || 'Endpoint';
      const { role } = await overlays.choose(
        `“${name}” lets in whoever knows its password`,
        [
          { text: 'New password', icon: 'key', role: 'new' },
          { text: 'Delete the endpoint', icon: 'trash', role: 'destructive' },
          { text: 'Keep it as it is', icon: 'checkmark', role: 'keep' },
          { text: 'Cancel', icon: 'close', role: 'cancel' },
        ],
        `${who} may know it, and could go on changing records from outside. Endpoint ${place + 1} of ${endpoints.length}.`,
      );
      if (role === 'new') {
        const password = (await newPassword(name))?.trim();
        // A blank password counts as calling off. Decisions made before it stay in the batch
        // uncommitted.
        if (!password) return false;
        batch.update(path, { password });
      } else if (role === 'destructive') {
        batch.delete(path);
        deleted.push(endpoint);
      } else if (role !== 'keep') return false;
    }

    if (!(await overlays.busy(() => feedback.saved(batch.commit())))) return false;
    // Logged after the commit, so that a failed one leaves no deletions in the log, and without
    // the password.
    for (const { password: _secret, ...old } of deleted) {
      void analytics.trackChange('webhooks', `${webhooksPath}/${old.id}`, 'delete', old, null);
    }
    return true;
  };

  /** Those who are on the staff leave it with their account. */
  const mayDelete = async (people: readonly (Partial<UserRecord> & { uid: string })[]): Promise<boolean> => {
    let staff: string[] = [];
    // Takes the first list of each role. Somebody with two roles is in it twice, which does no
    // harm to includes().
    const read = async () => (staff = (await Promise.all(staffRoles.map((role) => firstValueFrom(payments.getUsersByGroup(role))))).flat());
    if (!(await overlays.busy(() => feedback.saved(read())))) return false;
    const leaving = people.filter(({ uid }) => staff.includes(uid));
    return !leaving.length || takeOff(leaving.map(nameOf).join(', '), database.batch());
  };

  return { takeOff, mayDelete };
}
