import { Injectable, inject } from '@angular/core';
import { DocumentError } from '#domain/documents';
import { packagedRecords, themeLists } from '#domain/library/asset-types';
import { wizardFlags } from '#domain/wizard';
import { AuthService } from '../../core/auth.service';
import { ThemeService } from '../../core/theme.service';
import { UiFeedbackService } from '../../core/ui-feedback.service';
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

  /** Everything runs side by side, and one failure stops nothing else. What failed is told at the end. */
  async deleteAll(): Promise<void> {
    const uid = this.auth.uid();
    const location = this.auth.getCurrentActiveLocationLid();
    const steps: [what: string, step: Promise<unknown>][] = [
      ...packagedRecords.map(({ path, type }): [string, Promise<void>] => [type.replaceAll('_', ' '), this.returnPathDeletePromise(path)]),
      // Where older apps kept their segments
      ['user group', this.returnPathDeletePromise('groups')],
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
    if (location) {
      const flags = Object.fromEntries(wizardFlags.map((flag) => [flag, false]));
      steps.push(["the wizard's progress", this.database.doc(`staffDisplay/${location}`).update(flags)]);
    }

    const outcomes = await Promise.allSettled(steps.map(([, step]) => step));
    const left = new Set<string>();
    for (const [i, outcome] of outcomes.entries()) {
      // Settings that were never made have nothing to take back.
      if (outcome.status === 'fulfilled' || (outcome.reason instanceof DocumentError && outcome.reason.code === 'missing')) continue;
      console.error(outcome.reason);
      left.add(steps[i][0]);
    }
    if (!left.size) return;
    await this.feedback.presentAlert('Not everything was deleted', null, `What is left:\n${[...left].join('\n')}`);
  }

  async returnPathDeletePromise(path: string): Promise<void> {
    for (const { id } of await this.database.collection(path).get()) await this.database.doc(`${path}/${id}`).delete();
  }

  private async deleteLinks(): Promise<void> {
    const { firestore, appId } = this.connector;
    for (const { id } of await firestore.collection<{ id: string }>('links').where('uid', '==', appId).get()) {
      await firestore.doc(`links/${id}`).delete();
    }
  }

  private async resetTheme(): Promise<void> {
    const lists = Object.fromEntries(themeLists.map(({ field }) => [field!, []]));
    await this.database.doc('theme/theme').merge({ ...lists, homepage: '/profile' });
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
