/*
 * Installs assets and whole packages into the database of this business. An asset is first
 * received with its own files, then checked, and then either added as a record or merged into
 * settings that exist. Each attempt ends in an outcome with a reason instead of an error, so a
 * series can go on and be summed up at its end. For a package the order is: ask about assets that
 * act by themselves, ask about changes of one's own, install one by one, and tell what is missing.
 */
import { Injectable, inject } from '@angular/core';
import type { BookableRule } from '#domain/bookables';
import { kindIn } from '#domain/changes';
import { occurrencesOf } from '#domain/class-rules';
import { type Data, DocumentError, newId } from '#domain/documents';
import { actsByItself, isBuilt, withoutAddress } from '#domain/library/apps';
import { type PlatformAssetRecord, type PlatformPackageRecord, type SubscribableAssetConfig, isClass } from '#domain/library/assets';
import {
  type Here,
  type Installed,
  type MergeValue,
  changedSettings,
  freshRecord,
  refusal,
  reinstalled,
  replacesOwn,
  targetOf,
  withMergeValues,
} from '#domain/library/installing';
import type { SubscribableRecord } from '#domain/subscriptions';
import { deviceZone } from '#domain/home-zone';
import { AnalyticsService } from '../core/analytics.service';
import { AssetLibrary } from '../core/asset-library.service';
import { AuthService } from '../core/auth.service';
import { isOffline } from '../core/is-offline';
import { LocationService } from '../core/location.service';
import { PaymentService } from '../core/payment.service';
import { TuvoService } from '../core/tuvo.service';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { DATABASE } from '../platform/hosts';
import { Overlays } from '../platform/overlays/overlays.service';
import { providerPlans } from '../subscriptions/staff/provider-plans';
import { QuickFolders, noPayments } from './quick-folders.service';

export const notInstalled = 'Not installed';
/** Nobody hides the next one behind a long name. */
const longestName = 60;
const written: Installed = { outcome: 'written' };
const skipped = (reason: string): Installed => ({ outcome: 'skipped', reason });

/** Makes assets of the library part of this business. */
@Injectable({ providedIn: 'root' })
export class AssetInstaller {
  private readonly analytics = inject(AnalyticsService);
  private readonly auth = inject(AuthService);
  private readonly connector = inject(TuvoService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly library = inject(AssetLibrary);
  private readonly locations = inject(LocationService);
  private readonly overlays = inject(Overlays);
  private readonly payments = inject(PaymentService);
  private readonly provider = providerPlans();
  private readonly quick = inject(QuickFolders);

  /**
   * Read afresh for each use, as the active location can change while this service lives on.
   */
  private here(): Here {
    return { location: this.auth.getCurrentActiveLocationLid(), locations: this.locations.locationsStrings() };
  }

  /** Says what became of it, and never fails. What is asked for a first installation has no say in a later one. */
  async importAsset(
    offered: PlatformAssetRecord,
    mergeValues: readonly MergeValue[] | null = null,
    subscribableConfig: SubscribableAssetConfig | null = null,
    bookableConfigs: readonly BookableRule[] | null = null,
  ): Promise<Installed> {
    // Everything is inside, the files included, so that a failure becomes an outcome. The awaits
    // before the returns are needed: without them a rejected promise would slip past the catch.
    try {
      const { location } = this.here();
      const asset = await this.received(offered);
      // Quick assets have a way of their own and leave here, before the checks and the choice of
      // method below.
      if (asset.quickProduct) return await this.quick.autoCreateProducts(asset.quickProductConfig ?? []);
      if (asset.quickContent) return await this.quick.autoCreateContent(asset.quickContentConfig ?? [], location);
      // Also for what an answer brings that somebody has only picked
      const reason = refusal({ ...asset, asset: withMergeValues(asset.asset, mergeValues) });
      if (reason) return skipped(reason);
      // An asset of this app passes whatever its kind. One from another app must be of a kind that
      // isBuilt accepts.
      if (!this.library.isOwn(asset) && !isBuilt(asset)) return skipped('Apps don’t share records of this kind.');
      if (asset.method !== 'add') return await this.change(asset, mergeValues);
      return await this.add(asset, mergeValues, subscribableConfig, bookableConfigs ?? []);
    } catch (error) {
      console.error(error);
      // The offline flag is what installAll looks at to give up on the assets that follow.
      return { outcome: 'failed', reason: (error as Error).message, offline: isOffline(error) };
    }
  }

  /** As it comes into this app: with files of its own. */
  private received(asset: PlatformAssetRecord): Promise<PlatformAssetRecord> {
    // An asset from another app goes through withoutAddress before its files are taken over, and
    // one's own goes in as it is.
    return this.library.withFiles('take', this.library.isOwn(asset) ? asset : withoutAddress(asset));
  }

  /** Names what another app has offered and does something by itself here. False for who thinks better of it. */
  async agreed(assets: readonly PlatformAssetRecord[]): Promise<boolean> {
    // Leaves out one's own assets and those that do nothing by themselves, so an empty list means
    // that there is nothing to ask.
    const acting = assets.flatMap((asset) => {
      const what = this.library.isOwn(asset) ? null : actsByItself(asset);
      // Runs of white space, line breaks among them, become one space, so each asset keeps to one
      // line of the question.
      return what ? [{ what, name: `${what} "${(asset.name ?? 'unnamed').replace(/\s+/g, ' ').slice(0, longestName)}"` }] : [];
    });
    if (!acting.length) return true;
    const names = acting.map(({ name }) => name).join('\n');
    // Added once, however many webhooks there are.
    const webhook = acting.some(({ what }) => what === 'webhook') ? '\n\nA webhook calls nobody until you enter an address.' : '';
    return this.overlays.confirm('From another app', `This runs or sends something by itself:\n${names}${webhook}`, 'Install');
  }

  /**
   * Writes one record, new or installed again. Only a new one takes the answers, the class rules
   * and the price. The returns for a missing price or missing payments come before the write, so
   * they leave nothing behind.
   */
  private async add(
    asset: PlatformAssetRecord,
    mergeValues: readonly MergeValue[] | null,
    subscribableConfig: SubscribableAssetConfig | null,
    rules: readonly BookableRule[],
  ): Promise<Installed> {
    const path = targetOf(asset);
    const existing = await this.database.doc(path).get();
    let record: Data;
    if (existing) record = reinstalled(asset, existing, this.here());
    else {
      record = freshRecord(asset, mergeValues, this.here());
      if (isClass(asset)) record = this.withClasses(record, rules);
      if (asset.type === 'subscribable') {
        if (!subscribableConfig) return skipped('It has no price yet.');
        if (!this.payments.stripeKeyAvailable()) return noPayments;
        record = await this.withPlans(record as SubscribableRecord, subscribableConfig);
      }
    }
    // Set last, so that the asset's id wins over any id that the record brought along.
    record['id'] = asset.assetId;
    await this.database.doc(path).set(record);
    await this.analytics.trackChange(asset.type ?? '', path, 'import', existing, record);
    return written;
  }

  private withClasses(record: Data, rules: readonly BookableRule[]): Data {
    // The rules are turned into dates in the zone of the place where the class is available, and
    // in that of the device only when none is known.
    const zone = this.locations.returnTimeZone(record['availableAt']) ?? deviceZone();
    const bookableItems = occurrencesOf(rules, zone, new Date(), newId);
    // The rules are stored along with the occurrences made from them. Other recurring options of
    // the record are kept, but its former bookableItems are replaced.
    return { ...record, recurranceConfigs: [...rules], recurringOptions: { ...record['recurringOptions'], bookableItems } };
  }

  /** Every price gets a plan of this business, or nobody could subscribe. */
  private async withPlans(record: SubscribableRecord, { price: amount, interval }: SubscribableAssetConfig): Promise<Data> {
    // The price has to be in the record before forCopy sees it. What that returns is spread last
    // and so wins over the fields of the same name.
    const priced = { ...record, amount, interval };
    return { ...priced, ...(await this.provider.forCopy(priced)) };
  }

  /** Others may be editing the same settings, so what is there by then is what changes. */
  private async change(asset: PlatformAssetRecord, mergeValues: readonly MergeValue[] | null): Promise<Installed> {
    const path = targetOf(asset);
    const change = await this.database.transaction(async (transaction) => {
      const existing = await transaction.get<Data>(path);
      const made = existing && changedSettings(asset, existing, mergeValues, this.here());
      // Writes nothing and gives back what was found: nothing at all when the record is missing,
      // or the record itself when there is no change to make. The two answers below tell these
      // apart.
      if (!made) return existing;
      const { whole, fields } = made;
      // Either the fields become the entire record, or each is written by itself and the rest of
      // the record stays.
      if (whole) transaction.set(path, fields);
      else
        transaction.update(
          path,
          Object.entries(fields).map(([field, value]) => [[field], value]),
        );
      // Keeps only what the change touches. Writing a = 2 over a = 1 and b = 5 notes a = 1 as
      // before, and a field that wasn't there is noted as null.
      const before = whole ? existing : Object.fromEntries(Object.keys(fields).map((field) => [field, existing[field] ?? null]));
      return { before, after: fields };
    });
    if (!change) return skipped('There is nothing yet that it could change.');
    if (!('after' in change)) return skipped('It doesn’t say what it changes.');
    await this.analytics.trackChange(asset.type ?? '', path, 'import', change['before'], change['after']);
    return written;
  }

  /** A package with everything that the library has of it by now. */
  async importPackage({ ids, name }: Pick<PlatformPackageRecord, 'ids' | 'name'>): Promise<void> {
    const library = this.library.collection<PlatformAssetRecord>('assets')!;
    // The error is turned into a value, so one check after it covers all reads. A single failed
    // read stops the package before anything is written.
    const found = await this.overlays.busy(() => Promise.all(ids.map((id) => library.doc(id).get()))).catch((error: Error) => error);
    if (found instanceof Error) return this.feedback.presentAlert(notInstalled, null, found.message);
    // Ids whose asset is no longer in the library give null and are passed over without a word,
    // unless none is left.
    const assets = found.filter((asset) => asset !== null);
    if (!assets.length) return this.feedback.presentAlert(notInstalled, null, 'There is nothing in this package.');
    const chosen = await this.withoutOwn(assets);
    // Ends without the toast in three cases: staff cancelled, they kept their own version of
    // everything, or tellMissing has already shown an alert.
    if (!chosen?.length || (await this.tellMissing(await this.installAll(chosen)))) return;
    await this.feedback.presentToastWithOptions(`Completed implementation of "${name}" package.`);
  }

  /**
   * Those that may be installed, once staff have said what becomes of their own changes. Null when they think better of it, which is
   * all that there is to keep of a `single` one.
   */
  async withoutOwn(assets: readonly PlatformAssetRecord[], single = false): Promise<readonly PlatformAssetRecord[] | null> {
    if (!(await this.agreed(assets))) return null;
    const found = await this.overlays
      .busy(() => Promise.all(assets.map((asset) => this.replacesOwn(asset))))
      .catch((error: Error) => error);
    if (found instanceof Error) {
      await this.feedback.presentAlert(notInstalled, null, found.message);
      return null;
    }
    // The answers stand in the same order as the assets, so the place connects the two.
    const own = assets.filter((_, place) => found[place]);
    if (!own.length) return assets;
    // Several assets can have the same name here, such as "your menus", and it is said once.
    const names = [...new Set(own.map(calledHere))];
    // The splice cuts the names down to five and returns those beyond. Of seven names, five are
    // listed, followed by "and 2 more".
    const rest = names.splice(5).length;
    const { role } = await this.overlays.ask({
      header: single ? 'Replace what you have?' : 'Keep your changes?',
      message: single
        ? `Your app has ${names[0]} already, and it differs from the library’s. What you have made of it would be gone.`
        : `These differ from the package’s: ${names.join(', ')}${rest ? ` and ${rest} more` : ''}.`,
      buttons: [
        ...(single ? [] : [{ text: 'Keep mine', role: 'keep' }]),
        { text: 'Replace', role: 'replace' },
        { text: 'Cancel', role: 'cancel' },
      ],
    });
    // Keeping one's own still installs the others, and leaves an empty list if all differ. Any
    // answer but keep or replace counts as cancelling.
    if (role === 'keep') return assets.filter((asset) => !own.includes(asset));
    return role === 'replace' ? assets : null;
  }

  /** The menus with which every app begins are nobody's own. */
  private async replacesOwn(asset: PlatformAssetRecord): Promise<boolean> {
    // These are never compared with a record: quick assets are handled elsewhere, and refused ones
    // won't be written.
    if (asset.quickContent || asset.quickProduct || refusal(asset)) return false;
    if (asset.method !== 'add' && !this.connector.appIndexObject()?.wizardCompleted) return false;
    const existing = await this.database
      .doc<Data>(targetOf(asset))
      .get()
      .catch((error: unknown) => {
        // Nobody's own stands where staff may not look, and one such asset must not keep all others out
        if (error instanceof DocumentError && error.code === 'denied') return null;
        throw error;
      });
    // Compared as it would be stored, with its files taken over, or an unchanged asset could seem
    // different. Where no record exists, the files aren't fetched at all.
    return !!existing && replacesOwn(await this.received(asset), existing, this.here());
  }

  /** One after the other, saying which, as long as there is a connection. Tells of each what became of it. */
  async installAll(
    assets: readonly PlatformAssetRecord[],
    install: (asset: PlatformAssetRecord) => Promise<Installed> = (asset) => this.importAsset(asset),
  ): Promise<{ asset: PlatformAssetRecord; installed: Installed }[]> {
    // Gets one entry for each asset in the order given, including those that weren't tried.
    const results: { asset: PlatformAssetRecord; installed: Installed }[] = [];
    await this.overlays.busy(async (say) => {
      for (const asset of assets) {
        // All others would only wait for the same
        if (results.at(-1)?.installed.offline) {
          // Carries the flag on, so each asset after it is passed over in the same way. It has no
          // reason of its own, and tellMissing then shows just its name. A failure with a
          // connection doesn't stop the series.
          results.push({ asset, installed: { outcome: 'failed', offline: true } });
          continue;
        }
        say(creating(asset));
        results.push({ asset, installed: await install(asset) });
      }
    });
    return results;
  }

  /** Says what isn't there after all, and why. */
  async tellMissing(results: readonly { asset: PlatformAssetRecord; installed: Installed }[]): Promise<boolean> {
    // Skipped and failed assets both count as missing. The answer is true once staff have been
    // told, and callers use that to leave out their own message of success.
    const missing = results.filter(({ installed }) => installed.outcome !== 'written');
    if (!missing.length) return false;
    // It goes by the number of attempts, not of failures: for a single asset the reason is enough,
    // while one failure among several needs its name.
    if (results.length === 1) {
      await this.feedback.presentAlert(notInstalled, null, missing[0]!.installed.reason ?? '');
      return true;
    }
    // A line reads like "Yoga: It has no price yet.", and a missing name or reason takes its colon
    // with it.
    const lines = missing.map(({ asset, installed }) => [asset.name, installed.reason].filter(Boolean).join(': '));
    await this.feedback.presentAlert(
      'Not everything is installed',
      `${missing.length} of ${results.length} ${missing.length === 1 ? 'is' : 'are'} missing`,
      lines.join('\n'),
    );
    return true;
  }
}

/** What staff know it as. */
function calledHere(asset: PlatformAssetRecord): string {
  // Records that are added go by their own name. Settings exist once for the app, so staff know
  // them by what they are.
  if (asset.method === 'add') return `"${asset.name}"`;
  const path = targetOf(asset);
  return path === 'theme/theme' ? 'your menus' : `your ${kindIn(path)}`;
}

const creating = ({ name, type }: PlatformAssetRecord) => `Creating... "${name}" ${type}.`;
