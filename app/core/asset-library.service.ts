import { Injectable, computed, inject } from '@angular/core';
import { Router } from '@angular/router';
import { byIndex } from '#domain/collections';
import type { Data } from '#domain/documents';
import { type AssetMethod, type AssetName, type AssetType, assetType } from '#domain/library/asset-types';
import { type PlatformAssetRecord, type PlatformPackageRecord, builtAsset, newAsset, newPackage, resolved } from '#domain/library/assets';
import { DATABASE } from '../platform/hosts';
import { Overlays } from '../platform/overlays/overlays.service';
import { live } from './live';
import { ThemeService } from './theme.service';
import { TuvoService } from './tuvo.service';
import { UiFeedbackService } from './ui-feedback.service';

/** The library of assets and packages, which other businesses can install. */
@Injectable({ providedIn: 'root' })
export class AssetLibrary {
  private readonly connector = inject(TuvoService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly overlays = inject(Overlays);
  private readonly router = inject(Router);
  private readonly theme = inject(ThemeService);

  /** Null for an app without a library. */
  path(kind: 'assets' | 'packages'): string | null {
    const agent = this.connector.activeAgentId();
    return agent && `users/${agent}/${kind}`;
  }

  collection<T>(kind: 'assets' | 'packages') {
    const path = this.path(kind);
    return path ? this.connector.firestore.collection<T>(path) : null;
  }

  /**
   * Offers a record or a setting to other apps, with a name and a description that staff give it, and opens it in the
   * library. A record has one asset, which is replaced; a setting gets a new one every time.
   */
  async uploadAsset(type: AssetType, value: Data | readonly unknown[]): Promise<void> {
    const assets = this.collection<PlatformAssetRecord>('assets');
    if (!assets) return this.feedback.presentAlert('Upload', null, 'This app has no library to save an asset in.');
    const built = builtAsset(type, value);
    const asset = assets.doc(built.assetId ?? undefined);
    const known = built.assetId ? await this.overlays.busy(() => asset.get()).catch((error: Error) => error) : null;
    if (known instanceof Error) return this.feedback.presentAlert('Upload', null, known.message);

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
    const saved = asset.set(
      newAsset(new Date(), {
        ...built,
        id: built.assetId,
        method: method ?? built.method,
        appOriginId: this.connector.appId,
        image: this.theme.images().inappicon,
        name: data?.values['name'] || 'unnamed',
        description: data?.values['description'] || null,
      }),
    );
    if (await this.feedback.saved(saved)) await this.router.navigateByUrl(`/controls/import-assets/${asset.id}`);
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

  /** Copies an asset. */
  async duplicateAsset(asset: PlatformAssetRecord): Promise<string> {
    const { id } = await this.collection('assets')!.add({ ...asset, id: null, name: `${asset.name} duplicate` });
    return id;
  }

  deleteAsset(id: string): Promise<void> {
    return this.collection('assets')!.doc(id).delete();
  }

  /** Shows its progress. If either list can't be read, nothing is deleted. */
  async deleteAllAssetsNotInPackage(): Promise<void> {
    await this.overlays.busy(async (say) => {
      const [assets, packages] = await Promise.all([
        this.collection<PlatformAssetRecord>('assets')!.without('asset').get(),
        this.collection<PlatformPackageRecord>('packages')!.get(),
      ]);
      const packaged = new Set(packages.flatMap(({ ids }) => ids));
      for (const [place, { id }] of assets.entries()) {
        say(`checking ${place}/${assets.length}`);
        if (!packaged.has(id!)) await this.deleteAsset(id!);
      }
    }, 'Deleting assets not in package...');
  }

  async createPackage(name: string | null, ids: readonly string[], industry: string | null, type: string | null): Promise<void> {
    const { appId: appOriginId } = this.connector;
    const made = newPackage({ name, ids: [...ids], industry, type, appOriginId, image: this.theme.images().inappicon });
    await this.collection('packages')!.add(made);
    await this.feedback.presentToast('Created package for tuvo', 2000);
  }

  async duplicatePackage({ assets: _, ...one }: PlatformPackageRecord): Promise<void> {
    await this.collection('packages')!.add({ ...one, assets: [], id: null, name: `${one.name} duplicate` });
    await this.feedback.presentToast('duplicated package', 500);
  }

  /** Puts an asset at the end of these packages, and takes it out of all others. */
  async choosePackages(asset: string, chosen: readonly string[], packages: readonly PlatformPackageRecord[]): Promise<void> {
    const batch = this.connector.firestore.batch();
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

/** The packages in their order, with the lines of business that there are. Their assets are known by their ids. */
export function libraryPackages() {
  const library = inject(AssetLibrary);
  const stored = live(() => library.collection<PlatformPackageRecord>('packages'), []);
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
  const assets = live(() => {
    const all = library.collection<PlatformAssetRecord>('assets');
    return of === 'names' ? (all?.without('asset') ?? null) : all;
  }, []);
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
