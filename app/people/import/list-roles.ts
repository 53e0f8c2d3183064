/*
 * Sends the roles of a list to the server under a password, then asks the manager about those
 * people that the server isn't sure of. Those who are ticked go out in a second request, with the
 * password of the first.
 */
import { inject } from '@angular/core';
import { firstValueFrom } from 'rxjs';
import type { GivenRole, UnsurePerson } from '../../core/cloud-operations';
import { PaymentService } from '../../core/payment.service';
import { passwordTaker } from '../../core/with-password';
import { Overlays } from '../../platform/overlays/overlays.service';

/**
 * Gives the roles of a list, as `roleGiver` does. Who has signed up before, and may be somebody else than the list means, gets theirs only
 * if the manager says so.
 */
export function listRoleGiver() {
  const overlays = inject(Overlays);
  const payments = inject(PaymentService);
  const takePassword = passwordTaker();

  async function known(people: readonly UnsurePerson[]): Promise<readonly string[]> {
    const { data, role } = await overlays.ask<string>({
      header: 'Do you know them?',
      message:
        'These accounts were there already, and nothing proves that they belong to your people. Ask them first: only those you tick get their role.',
      inputs: people.map(({ uid, name, email }) => ({ type: 'checkbox', label: name ? `${name}, ${email}` : email, value: uid })),
      backdropDismiss: false,
      buttons: [
        { text: 'None of them', role: 'cancel' },
        { text: 'Give role', role: 'give' },
      ],
    });
    // Cancelling ticks nobody, whatever was chosen before.
    return role === 'give' ? (data?.values ?? []) : [];
  }

  return async (given: readonly GivenRole[]): Promise<boolean> => {
    // Both are filled inside the callback. If it doesn't run, `unsure` stays empty and no question
    // follows.
    let typed: string | undefined;
    let unsure: readonly UnsurePerson[] = [];
    const areGiven = await takePassword(async (password) => {
      typed = password;
      ({ unsure } = await firstValueFrom(payments.giveRoles(given, password, true)));
    });
    const ticked = unsure.length ? await known(unsure) : [];
    // Goes back to the full entries, as the question returns uids alone.
    const more = given.filter(({ uid }) => ticked.includes(uid));
    // The default steps in when no password is handed over, so the one typed before is used again.
    if (more.length) await takePassword((password = typed) => firstValueFrom(payments.giveRoles(more, password)), { asks: false });
    return areGiven;
  };
}
