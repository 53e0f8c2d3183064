/*
 * Leads staff through the installation of one asset, from the first check to the closing message.
 * `import` finds out whether the asset would create a new record. If so, it asks for agreement and
 * then for merge values, classes and a price, as far as the asset needs them; if not, it goes on
 * with empty answers once `withoutOwn` agrees. Everything is asked before `installAll` runs, so
 * leaving a required question ends the import with nothing written.
 */
import { Injectable, Injector, inject, signal } from '@angular/core';
import { type BookableRecord, type BookableRule, newBookable } from '#domain/bookables';
import type { Data } from '#domain/documents';
import { type AssetMergeField, type PlatformAssetRecord, type SubscribableAssetConfig, isClass } from '#domain/library/assets';
import { type MergeValue, refusal, targetOf } from '#domain/library/installing';
import type { BillingInterval } from '#domain/subscriptions';
import { knownZone } from '#domain/time-zones';
import { copy } from '#domain/encoding';
import { ruleKind } from '../bookings/staff/editor/rule-kind';
import { AuthService } from '../core/auth.service';
import { LocationService } from '../core/location.service';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { groupChoices } from '../kit/group-choices';
import { openElement } from '../kit/open-element';
import { DATABASE } from '../platform/hosts';
import { Overlays } from '../platform/overlays/overlays.service';
import { AssetInstaller, notInstalled } from './asset-installer.service';

/**
 * `merges` has one entry for each merge field of the asset. `subscribable` is null for other types
 * of asset, and `rules` stays empty unless it is a class.
 */
interface Answers {
  merges: MergeValue[];
  subscribable: SubscribableAssetConfig | null;
  rules: BookableRule[];
}

/**
 * The role "done" is what the questions below test for. Closing a dialog in another way gives a
 * different role and counts as a refusal.
 */
const ok = [{ text: 'Ok', role: 'done' }];
const cancelOrOk = [{ text: 'Cancel', role: 'cancel' }, ...ok];
/**
 * The first entry is the one that is ticked when the question opens, so the order matters.
 */
const intervals: [label: string, value: BillingInterval][] = [
  ['Weekly', 'week'],
  ['Monthly', 'month'],
  ['Daily', 'day'],
  ['Yearly', 'year'],
];

/** Installs one asset, and first asks for what a business that hasn't had it must say. */
@Injectable({ providedIn: 'root' })
export class SingleInstaller {
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly groups = groupChoices();
  private readonly injector = inject(Injector);
  private readonly installer = inject(AssetInstaller);
  private readonly locations = inject(LocationService);
  private readonly overlays = inject(Overlays);

  async import(asset: PlatformAssetRecord): Promise<void> {
    // A failed read becomes a value here, which leaves three outcomes: true, false or an error.
    // The error must be handled first, because an `Error` object is truthy and would pass for a
    // new asset.
    const isNew = await this.isNew(asset).catch((error: Error) => error);
    if (isNew instanceof Error) return this.feedback.presentAlert(notInstalled, null, isNew.message);
    if (isNew && !(await this.installer.agreed([asset]))) return;
    const answers = isNew ? await this.ask(asset) : { merges: [], subscribable: null, rules: [] };
    // Null answers end it here. For a new asset `withoutOwn` isn't called, as the `||` stops at
    // `isNew`.
    if (!answers || !(isNew || (await this.installer.withoutOwn([asset], true)))) return;
    const { merges, subscribable, rules } = answers;
    const results = await this.installer.installAll([asset], (one) => this.installer.importAsset(one, merges, subscribable, rules));
    // The toast appears only if `tellMissing` had nothing to tell, so staff don't get two messages
    // about one installation.
    if (!(await this.installer.tellMissing(results))) await this.feedback.presentToast(`Installed "${asset.name}"`, 2000);
  }

  /** Whether it would become a record that isn't there yet. Nobody is asked about anything else. */
  private async isNew(asset: PlatformAssetRecord): Promise<boolean> {
    // These cases count as not new, so no questions are asked for them. That includes an asset
    // with a refusal: it goes on to the installer without anybody having filled in values for it.
    if (asset.method !== 'add' || asset.quickProduct || asset.quickContent || refusal(asset)) return false;
    return !(await this.database.doc(targetOf(asset)).get());
  }

  /** Null when somebody thinks better of it. */
  private async ask(asset: PlatformAssetRecord): Promise<Answers | null> {
    // The questions come in a fixed order: merge fields, classes, then interval and price. Leaving
    // a merge field or the price gives up all earlier answers as well.
    const merges: MergeValue[] = [];
    for (const field of asset.mergeFields) {
      // The key stands in for a missing name in the question only. The answer is always filed
      // under the key.
      const answer = await this.addMergeConfigAlert({ ...field, name: field.name || field.key });
      if (!answer) return null;
      merges.push({ key: field.key, value: answer.value });
    }
    const rules: BookableRule[] = [];
    // The question comes before each class, the first one included, so "No" at once gives none.
    // Closing the editor adds nothing and leads back to the question. For other assets `isClass`
    // ends the loop before anything is asked.
    while (isClass(asset) && (await this.addAnother())) rules.push(...(await this.returnBookableWeeklyConfig(asset)));
    if (asset.type !== 'subscribable') return { merges, subscribable: null, rules };
    const subscribable = await this.addSubscribableConfig();
    return subscribable && { merges, subscribable, rules };
  }

  private async addMergeConfigAlert({ name, description, type }: AssetMergeField): Promise<{ value: unknown } | null> {
    const question = { header: `${name} merge`, subHeader: description ?? undefined, buttons: ok };
    if (type === 'boolean') {
      // The only checkbox starts ticked or not as the dialog decides, and its answer is a list of
      // ticked values. One entry means true and an empty list means false, which differs from null
      // for a dialog that was left.
      const { data, role } = await this.overlays.ask({
        ...question,
        inputs: [{ type: 'checkbox', label: `${name} (true/false)`, value: true }],
      });
      return role === 'done' ? { value: data!.values.length > 0 } : null;
    }
    // Types other than these two give undefined. The dialog then has a message in place of an
    // input, and the value becomes null.
    const inputs = {
      string: [{ name: 'value', placeholder: 'value' }],
      number: [{ name: 'value', type: 'number' as const, placeholder: 'number' }],
    }[type as string];
    const { data, role } = await this.overlays.ask({
      ...question,
      message: inputs ? undefined : 'This can be set in the editor, once it is installed.',
      inputs,
    });
    if (role !== 'done') return null;
    const typed = data?.values?.['value'];
    // A number is parsed from its text, so "12.5" becomes 12.5, while a string is handed on as
    // typed.
    return { value: type === 'number' ? Number.parseFloat(typed ?? '') : inputs ? typed : null };
  }

  private addAnother(): Promise<boolean> {
    return this.overlays.confirm('Add classes', 'Do you want to add another', 'Add', 'No');
  }

  /** One weekly class, or none from who closes the editor. */
  private async returnBookableWeeklyConfig(asset: PlatformAssetRecord): Promise<BookableRule[]> {
    // Later spreads win: defaults first, then what the asset says, then an empty list of rules.
    // The editor so knows the asset's own settings but doesn't begin with its rules.
    const record = signal<BookableRecord>({ ...newBookable(), ...(copy(asset.asset) as BookableRecord), recurranceConfigs: [] });
    // A function, so the zone is that of the active location at the moment when the editor asks.
    const zone = () => knownZone(this.locations.returnTimeZone(this.auth.getCurrentActiveLocationLid()));
    // There are no dates yet that would have to follow it
    const { afterEdit: _, ...kind } = ruleKind({ record, zone, groups: this.groups, money: String }, this.overlays, async () => '');
    // The editor puts its result into this signal. It starts as an empty list, which is what
    // remains if nothing is made.
    const made = signal<readonly Data[] | null>([]);
    await openElement(kind as never, made, null, this.injector);
    return made() as BookableRule[];
  }

  private async addSubscribableConfig(): Promise<SubscribableAssetConfig | null> {
    const chosen = await this.overlays.ask({
      header: 'Subscribable',
      subHeader: 'Select the payment interval for this subscribable?',
      inputs: intervals.map(([label, value], place) => ({ type: 'radio', label, value, checked: !place })),
      buttons: cancelOrOk,
    });
    if (chosen.role !== 'done') return null;
    const { data, role } = await this.overlays.ask({
      header: 'Select price',
      subHeader: 'Select the subscribable price?',
      inputs: [{ name: 'price', type: 'number', placeholder: 'price', min: 0, max: 300 }],
      buttons: ok,
    });
    if (role !== 'done') return null;
    const price = Number.parseFloat(data?.values['price'] ?? '');
    // Written this way round to catch NaN as well, which `price < 0` would let through. An empty
    // input parses to NaN and leads to the alert, while 0 is accepted. The maximum of 300 is given
    // to the input and isn't checked again here.
    if (!(price >= 0)) {
      await this.feedback.presentAlert(notInstalled, null, 'It needs a price.');
      return null;
    }
    // For radio buttons `values` is the chosen value itself, not a list as for checkboxes or an
    // object by name as for inputs.
    return { interval: chosen.data!.values!, price };
  }
}
