/*
 * Saves records and settings as assets in the library, then one package that lists them, and opens
 * that package's page. packageApp() handles the screen and the errors, save() goes through the
 * types, and createAsset() writes a single item. The package comes last because it needs the ids
 * that the library gave to the assets.
 */
import { Injectable, inject } from '@angular/core';
import { Router } from '@angular/router';
import { type AssetType, packagedRecords, packagedSettings } from '#domain/library/asset-types';
import { type PlatformAssetRecord, newPackage, packagedAsset, wholeApp } from '#domain/library/assets';
import { AssetLibrary } from '../../core/asset-library.service';
import { ThemeService } from '../../core/theme.service';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';

/** Copies everything that staff have built into the agent's library, as one package that can be installed elsewhere. */
@Injectable({ providedIn: 'root' })
export class AppPackaging {
  private readonly database = inject(DATABASE);
  private readonly library = inject(AssetLibrary);
  private readonly theme = inject(ThemeService);
  private readonly overlays = inject(Overlays);
  private readonly feedback = inject(UiFeedbackService);
  private readonly router = inject(Router);

  async packageApp(): Promise<void> {
    // Has to come first: save() takes it for granted that the library's collections exist.
    if (!this.library.path('packages')) {
      await this.feedback.presentAlert('Package', null, 'This app has no library to save a package in.');
      return;
    }
    // What lands in the catch is a failure that stops the whole run, such as a collection that
    // can't be read or a package that can't be added. Single items that fail are dealt with in
    // save().
    try {
      const id = await this.overlays.busy((say) => this.save(say));
      await this.router.navigateByUrl(`/controls/import-packages/${id}`);
    } catch (error) {
      console.error(error);
      await this.feedback.presentAlert('Package', null, `The package could not be saved.\n${(error as Error).message}`);
    }
  }

  /** Gives the new package's id. An item that can't be saved is left out. */
  private async save(say: (message: string) => void): Promise<string> {
    const saved: { id: string; type: AssetType }[] = [];
    const image = this.theme.images().inappicon;
    // A failed save is logged and gives no id, so the item stays out of the list, a toast tells of
    // it, and the loop goes on.
    const keep = async (type: AssetType, value: unknown) => {
      const id = await this.createAsset(packagedAsset(type, value, image, new Date())).catch((error: unknown) => console.error(error));
      if (id) saved.push({ id, type });
      else await this.feedback.presentToast(`Error creating ${type.type} asset`, 1000);
    };
    for (const type of packagedRecords) {
      const items = await this.database.collection(type.path).get();
      say(`saving ${items.length} ${type.type} assets`);
      // One after the other, so that saved keeps the order of the records.
      for (const item of items) await keep(type, item);
    }
    for (const type of packagedSettings) {
      say(`saving ${type.label}`);
      const settings = await this.database.doc(type.path).get();
      // Settings that don't exist are passed over. If they exist without this field, an empty list
      // is saved for it.
      if (settings) await keep(type, settings[type.field!] ?? []);
    }
    say('adding package');
    const made = newPackage({ name: 'New package', ids: wholeApp(saved), index: 999 });
    return (await this.library.collection('packages')!.add(made)).id;
  }

  /** An item that is in the library under its own id keeps the name and description that it has there. */
  private async createAsset(asset: PlatformAssetRecord): Promise<string> {
    const made = await this.library.withFiles('offer', asset);
    const { asset: place, known } = await this.library.placeOf(asset.assetId);
    // An item that the library doesn't know gets a new id there, and that id goes into the
    // package.
    if (!known) return (await this.library.collection<PlatformAssetRecord>('assets')!.add(made)).id;
    // The name and description come after the spread, so those from the library win over the new
    // ones.
    await place.set({ ...made, name: known.name, description: known.description });
    return place.id;
  }
}
