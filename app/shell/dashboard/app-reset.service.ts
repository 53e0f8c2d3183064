/*
 * Empties the app in two stages: the backend deletes the records once a password has been dealt
 * with, then the settings are reset from here, side by side. Both stages put the names of what
 * remains into one set, and a single alert lists them at the end. If the first stage is called
 * off, no setting is touched.
 */
import { Injectable, inject } from '@angular/core';
import { Router } from '@angular/router';
import { firstValueFrom } from 'rxjs';
import { DocumentError } from '#domain/documents';
import { themeLists } from '#domain/library/asset-types';
import { wizardFlags } from '#domain/wizard';
import { AuthService } from '../../core/auth.service';
import { PaymentService } from '../../core/payment.service';
import { ThemeService } from '../../core/theme.service';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { passwordTaker } from '../../core/with-password';
import { DATABASE } from '../../platform/hosts';
import { TuvoService } from '../../core/tuvo.service';

/** Takes the app back to an empty state. Members, their accounts and their history stay. */
@Injectable({ providedIn: 'root' })
export class AppReset {
  private readonly database = inject(DATABASE);
  private readonly auth = inject(AuthService);
  private readonly theme = inject(ThemeService);
  private readonly connector = inject(TuvoService);
  private readonly feedback = inject(UiFeedbackService);
  private readonly payments = inject(PaymentService);
  private readonly router = inject(Router);
  private readonly takePassword = passwordTaker();

  /** The backend deletes the records, for those who run the business. The settings follow, and what failed is told at the end. */
  async deleteAll(): Promise<void> {
    const left = new Set<string>();
    // Handed to the password taker, which runs it with or without a password. What the backend
    // reports as left goes into the set.
    const empty = async (password?: string) =>
      (await firstValueFrom(this.payments.deleteAll(password))).left.forEach((kind) => left.add(kind));
    if (!(await this.takePassword(empty))) return;
    await this.router.navigateByUrl('/controls');
    const uid = this.auth.uid();
    const location = this.auth.getCurrentActiveLocationLid();
    // The calls start while this list is being built, so the steps overlap and must not depend on
    // each other. Nothing may be awaited between here and allSettled, or a step that fails early
    // would be an unhandled rejection.
    const steps: [what: string, step: Promise<unknown>][] = [
      ['the profile links', this.database.doc('profileSettings/profileSettings').update({ customPages: [] })],
      [
        'the discount codes',
        this.database.doc('checkoutSettings/checkoutSettings').update({ discountCodes: [], requireShippingSelection: false }),
      ],
      ['your developer role', this.database.doc(`users/${uid}/groups/developer`).delete()],
      ['the menus and header bars', this.resetTheme()],
      ['the state in the stores', this.connector.unsubmitApp()],
      ['the links to this app', this.deleteLinks()],
    ];
    // The wizard's progress is stored per location, so without an active one there is no document
    // to reset.
    if (location) {
      // Turns a list of names into fields: ['a', 'b'] becomes { a: false, b: false }.
      const flags = Object.fromEntries(wizardFlags.map((flag) => [flag, false]));
      steps.push(["the wizard's progress", this.database.doc(`staffDisplay/${location}`).update(flags)]);
    }

    // One failed step doesn't hide the others. The outcomes keep the order of the steps, which is
    // why the index finds the right name below.
    const outcomes = await Promise.allSettled(steps.map(([, step]) => step));
    for (const [i, outcome] of outcomes.entries()) {
      // Settings that were never made have nothing to take back.
      if (outcome.status === 'fulfilled' || (outcome.reason instanceof DocumentError && outcome.reason.code === 'missing')) continue;
      console.error(outcome.reason);
      left.add(steps[i][0]);
    }
    if (!left.size) return;
    await this.feedback.presentAlert('Not everything was deleted', null, `What is left:\n${[...left].join('\n')}`);
  }

  private async deleteLinks(): Promise<void> {
    // The links are in the connector's own database, not in the one that the other steps write to.
    const { firestore, appId } = this.connector;
    for (const { id } of await firestore.collection<{ id: string }>('links').where('uid', '==', appId).get()) {
      // Deleted one at a time. A failure ends the loop, and the remaining links are reported under
      // the one name of this step.
      await firestore.doc(`links/${id}`).delete();
    }
  }

  private async resetTheme(): Promise<void> {
    // Gives each list field an empty list. Merging then leaves the theme's other fields as they
    // are.
    const lists = Object.fromEntries(themeLists.map(({ field }) => [field!, []]));
    await this.database.doc('theme/theme').merge({ ...lists, homepage: '/profile' });
    // The defaults must be changed before saveThemeChanges(), which is given no values of its own.
    // If the merge above fails, they aren't touched.
    this.theme.defaults.update((defaults) => ({
      ...defaults,
      booleanfeaturemenuhidden: false,
      booleanutilitymenuhidden: false,
      booleansplitdisabled: true,
      booleansplittoggle: true,
    }));
    await this.theme.saveThemeChanges();
  }
}
