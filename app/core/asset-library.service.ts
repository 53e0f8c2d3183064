import { Injectable, computed, inject, signal } from '@angular/core';
import { Router } from '@angular/router';
import { firstValueFrom } from 'rxjs';
import { byIndex } from '#domain/collections';
import type { Data } from '#domain/documents';
import { fileAddresses, withFilesAt } from '#domain/file-addresses';
import { type LibraryPlace, hasOtherApps, isOwnOffer, withoutAddress } from '#domain/library/apps';
import { type AssetMethod, type AssetName, type AssetType, assetType } from '#domain/library/asset-types';
import { type PlatformAssetRecord, type PlatformPackageRecord, builtAsset, newAsset, newPackage, resolved } from '#domain/library/assets';
import { toldName } from '#domain/user-records';
import type { Database, Doc } from '../platform/documents/database';
import { DATABASE, libraryIsAway, libraryLine } from '../platform/hosts';
import { Overlays } from '../platform/overlays/overlays.service';
import { type ApiError, CloudApi } from './cloud-api';
import { type Live, live } from './live';
import { ThemeService } from './theme.service';
import { TuvoService } from './tuvo.service';
import { UiFeedbackService } from './ui-feedback.service';

type Offered = Pick<PlatformAssetRecord, 'appOriginId'>;

/** The library of assets and packages, which other businesses can install. */
@Injectable({ providedIn: 'root' })
export class AssetLibrary {
  private readonly cloud = inject(CloudApi);
  private readonly connector = inject(TuvoService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly overlays = inject(Overlays);
  private readonly router = inject(Router);
  private readonly theme = inject(ThemeService);

  private readonly place = computed<LibraryPlace>(() => this.connector.appIndexObject() ?? {});
  /** Whether other apps use it as well. */
  readonly isShared = computed(() => hasOtherApps(this.place()));
  /** While the installation that has it can't be reached. */
  readonly away = signal(false);
  private isWatched = false;

  private where(): Database {
    if (!this.place().libraryApp) return this.connector.firestore;
    const line = libraryLine();
    if (!this.isWatched) {
      this.isWatched = true;
      // Not at once: a page may be asking for what it shows
      queueMicrotask(() => line.followConnected((connected) => this.away.set(!connected)));
    }
    return line.maker;
  }

  /** The maker's documents, here or in the installation whose library this app uses. */
  readonly documents: Database = {
    collection: <T>(path: string) => this.where().collection<T>(path),
    collectionGroup: <T>(name: string) => this.where().collectionGroup<T>(name),
    doc: <T>(path: string) => this.where().doc<T>(path),
    newId: () => this.where().newId(),
    pathOf: (record) => this.where().pathOf(record),
    batch: () => this.where().batch(),
    transaction: (work) => this.where().transaction(work),
  };

  /** Whether this app has offered it. */
  isOwn(record: Offered): boolean {
    return isOwnOffer(record, this.place());
  }

  /** Only who looks after the library changes what others have offered. */
  mayChange(record: Offered): boolean {
    return !this.place().libraryApp || this.isOwn(record);
  }

  /** Null for an app without a library. */
  path(kind: 'assets' | 'packages'): string | null {
    const agent = this.connector.activeAgentId();
    return agent && `users/${agent}/${kind}`;
  }

  collection<T>(kind: 'assets' | 'packages') {
    const path = this.path(kind);
    return path ? this.documents.collection<T>(path) : null;
  }

  /**
   * Offers a record or a setting to other apps, with a name and a description that staff give it, and opens it in the
   * library. A record has one asset, which is replaced; a setting gets a new one every time.
   */
  async uploadAsset(type: AssetType, value: Data | readonly unknown[]): Promise<void> {
    const assets = this.collection<PlatformAssetRecord>('assets');
    if (!assets) return this.feedback.presentAlert('Upload', null, 'This app has no library to save an asset in.');
    const built = builtAsset(type, value);
    const found = await this.overlays.busy(() => this.placeOf(built.assetId)).catch((error: Error) => error);
    if (found instanceof Error) return this.feedback.presentAlert('Upload', null, found.message);
    const { asset, known } = found;

    const { data, role } = await this.overlays.ask({
      header: `${known ? 'Update' : 'Add'} "${type.type}"`,
      inputs: [
        { name: 'name', placeholder: 'name', value: known?.name ?? '' },
        { name: 'description', placeholder: 'description', value: known?.description ?? '' },
      ],
      buttons: [
        { text: 'Cancel', role: 'cancel' },
        { text: known ? 'Update' : 'Create', role: 'save' },
      ],
    });
    if (role !== 'save') return;
    const method = type.packaged && type.appends ? await this.returnUpdateOrSet() : null;
    const made = newAsset(new Date(), {
      ...built,
      id: built.assetId,
      method: method ?? built.method,
      appOriginId: this.connector.appId,
      image: this.theme.images().inappicon,
      name: data?.values['name'] || 'unnamed',
      description: data?.values['description'] || null,
    });
    const saved = async () => asset.set(await this.withFiles('offer', made));
    if (await this.overlays.busy(() => this.feedback.saved(saved())))
      await this.router.navigateByUrl(`/controls/import-assets/${asset.id}`);
  }

  /**
   * Where a record of this app is in the library, or will be. Apps that began with the same template have records of the same id: who comes
   * later gets another place, the same one each time.
   */
  async placeOf(assetId: string | null): Promise<{ asset: Doc<PlatformAssetRecord>; known: PlatformAssetRecord | null }> {
    const assets = this.collection<PlatformAssetRecord>('assets')!;
    if (!assetId) return { asset: assets.doc(), known: null };
    const first = assets.doc(assetId);
    const [there, isNamed] = await Promise.all([first.get(), this.isShared() && this.isNamed(assetId)]);
    if (there ? this.isOwn(there) : !this.isShared()) return { asset: first, known: there };
    const second = assets.doc(`${assetId}-${this.place().libraryApp ?? this.connector.appId}`);
    const known = await second.get();
    return { asset: known || there || isNamed ? second : first, known };
  }

  /** What stood there is gone. Another one in its place would come with the packages that others have made of it. */
  private async isNamed(asset: string): Promise<boolean> {
    const packages = await this.collection<PlatformPackageRecord>('packages')!.where('ids', 'array-contains', asset).get();
    return packages.some((one) => !this.isOwn(one));
  }

  /**
   * The same record with files of its own there, as it is offered to other apps, or here, as it is taken from them: whoever has offered it may
   * close.
   */
  async withFiles<T>(way: 'offer' | 'take', record: T): Promise<T> {
    if (!this.place().libraryApp) return record;
    const copied: Record<string, string> = {};
    for (let left = [...new Set(fileAddresses(record))]; left.length; left = left.filter((address) => !copied[address])) {
      const asked = this.cloud.post<{ copied: typeof copied }>(`library/files/${way}`, { addresses: left });
      const answer = await firstValueFrom(asked).catch(({ message }: ApiError) => Promise.reject(new Error(message)));
      Object.assign(copied, answer.copied);
    }
    return Object.keys(copied).length ? withFilesAt(record, copied) : record;
  }

  /** The same for a setting, as it is stored. */
  async uploadSetting(name: AssetName): Promise<void> {
    const type = assetType(name);
    const { path, field } = type;
    const stored = await this.overlays.busy(() => this.database.doc(path).get()).catch((error: Error) => error);
    if (stored instanceof Error) return this.feedback.presentAlert('Upload', null, stored.message);
    const { id: _, ...settings } = stored ?? {};
    return this.uploadAsset(type, field ? (settings[field] ?? []) : settings);
  }

  private async returnUpdateOrSet(): Promise<AssetMethod | null> {
    const { role } = await this.overlays.choose('Change asset method', [
      { text: 'Update', icon: 'cloud-done', role: 'update' },
      { text: 'Set', icon: 'cloud-done', role: 'set' },
      { text: 'Cancel', icon: 'close', role: 'cancel' },
    ]);
    return role === 'update' || role === 'set' ? role : null;
  }

  /** Copies an asset. The copy is this app's own, whoever has built it. */
  async duplicateAsset(asset: PlatformAssetRecord): Promise<string> {
    const built = this.isOwn(asset) ? asset : withoutAddress(asset);
    const { id } = await this.collection('assets')!.add({ ...built, id: null, name: `${asset.name} duplicate` });
    return id;
  }

  deleteAsset(id: string): Promise<void> {
    return this.collection('assets')!.doc(id).delete();
  }

  /** Those of this app that no package has: what others have offered is theirs. */
  unpackaged(assets: readonly PlatformAssetRecord[], packages: readonly PlatformPackageRecord[]): PlatformAssetRecord[] {
    const packaged = new Set(packages.flatMap(({ ids }) => ids));
    return assets.filter((asset) => !packaged.has(asset.id!) && this.isOwn(asset));
  }

  /** Shows its progress. If either list can't be read, nothing is deleted. */
  async deleteAllAssetsNotInPackage(): Promise<void> {
    await this.overlays.busy(async (say) => {
      const [assets, packages] = await Promise.all([
        this.collection<PlatformAssetRecord>('assets')!.without('asset').get(),
        this.collection<PlatformPackageRecord>('packages')!.get(),
      ]);
      const left = this.unpackaged(assets, packages);
      for (const [place, { id }] of left.entries()) {
        say(`deleting ${place + 1}/${left.length}`);
        await this.deleteAsset(id!);
      }
    }, 'Deleting assets not in package...');
  }

  async createPackage(name: string | null, ids: readonly string[], industry: string | null, type: string | null): Promise<void> {
    const { appId: appOriginId } = this.connector;
    const made = newPackage({ name, ids: [...ids], industry, type, appOriginId, image: this.theme.images().inappicon });
    await this.collection('packages')!.add(made);
    await this.feedback.presentToast('Created package for Zorvant', 2000);
  }

  async duplicatePackage({ assets: _, ...one }: PlatformPackageRecord): Promise<void> {
    await this.collection('packages')!.add({ ...one, assets: [], id: null, name: `${one.name} duplicate` });
    await this.feedback.presentToast('Duplicated package', 500);
  }

  /** Puts an asset at the end of these packages, and takes it out of all others. */
  async choosePackages(asset: string, chosen: readonly string[], packages: readonly PlatformPackageRecord[]): Promise<void> {
    const batch = this.documents.batch();
    for (const { id, ids } of packages) {
      const isIn = ids.includes(asset);
      if (isIn === chosen.includes(id!)) continue;
      batch.edit(`${this.path('packages')}/${id}`, { ids }, { ids: isIn ? ids.filter((other) => other !== asset) : [...ids, asset] });
    }
    await batch.commit();
  }

  deletePackage(id: string): Promise<void> {
    return this.collection('packages')!.doc(id).delete();
  }
}

const distinct = (texts: readonly (string | null)[]) => [...new Set(texts.filter((text) => !!text))].sort() as string[];

/** Says why there is nothing, also where nobody answers. Lists that came before that stay, unless this app may not see them any more. */
function inLibrary<T>(library: AssetLibrary, found: Live<T[]>): Live<T[]> {
  const away = computed(() => (found.loading() && library.away() ? new Error(libraryIsAway) : null));
  return Object.assign(
    computed(() => (library.isShared() && found.error() ? [] : found())),
    { loading: computed(() => found.loading() && !away()), error: computed(() => found.error() ?? away()) },
  );
}

/** Whose it is, or that nobody answers there. */
export function libraryNote() {
  const library = inject(AssetLibrary);
  const connector = inject(TuvoService);
  const agent = live(() => {
    const id = connector.activeAgentId();
    return id ? library.documents.doc<{ firstName?: string; lastName?: string }>(`users/${id}`) : null;
  }, null);
  return computed(() => (library.away() ? 'Can’t be reached' : agent() ? toldName(agent()) : undefined));
}

/** The packages in their order, with the lines of business that there are. Their assets are known by their ids. */
export function libraryPackages() {
  const library = inject(AssetLibrary);
  const stored = inLibrary(
    library,
    live(() => library.collection<PlatformPackageRecord>('packages'), []),
  );
  return {
    packages: Object.assign(
      computed(() => stored().toSorted(byIndex)),
      { loading: stored.loading, error: stored.error },
    ),
    allPackageIndustries: computed(() => distinct(stored().map(({ industry }) => industry))),
  };
}

/**
 * The library as it is by now, for a page that shows it. What its assets install is most of it, so pages that only name them
 * ask for the `names`: then `asset` is left out.
 */
export function libraryContent(of: 'all' | 'names' = 'all') {
  const library = inject(AssetLibrary);
  const assets = inLibrary(
    library,
    live(() => {
      const all = library.collection<PlatformAssetRecord>('assets');
      return of === 'names' ? (all?.without('asset') ?? null) : all;
    }, []),
  );
  const { packages: stored, allPackageIndustries } = libraryPackages();
  const packages = computed(() => stored().map((one) => resolved(one, assets())));
  const byId = computed(() => new Map(assets().map((asset) => [asset.id, asset])));
  return {
    assets,
    packages,
    loading: computed(() => assets.loading() || stored.loading()),
    error: computed(() => assets.error() ?? stored.error()),
    allAssetTypes: computed(() => distinct(assets().map(({ type }) => type))),
    allPackageIndustries,
    returnAsset: (id: string | null) => byId().get(id),
  };
}
