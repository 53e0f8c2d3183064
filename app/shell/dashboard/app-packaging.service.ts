import { Injectable, inject } from '@angular/core';
import { Router } from '@angular/router';
import {
  type PlatformAssetRecord,
  builtCollections,
  discountCodesList,
  documentAsset,
  listAsset,
  newPackage,
  themeLists,
} from '#domain/built-content';
import type { Data } from '#domain/documents';
import { Overlays } from '../../platform/overlays/overlays.service';
import { ThemeService } from '../../core/theme.service';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { DATABASE } from '../../platform/hosts';
import { TuvoService } from '../../core/tuvo.service';

/** How long the library has to take in a new package before its editor opens, in milliseconds. */
const settling = 5000;

/** Copies everything that staff have built into the agent's library, as one package that can be installed elsewhere. */
@Injectable({ providedIn: 'root' })
export class AppPackaging {
  private readonly database = inject(DATABASE);
  private readonly connector = inject(TuvoService);
  private readonly theme = inject(ThemeService);
  private readonly overlays = inject(Overlays);
  private readonly feedback = inject(UiFeedbackService);
  private readonly router = inject(Router);

  async packageApp(): Promise<void> {
    const agent = this.connector.activeAgentId();
    if (!agent) {
      await this.feedback.presentAlert('Package', null, 'This app has no library to save a package in.');
      return;
    }
    try {
      const id = await this.overlays.busy((say) => this.save(`users/${agent}`, say));
      await this.router.navigateByUrl(`/controls/import-packages/${id}`);
    } catch (error) {
      console.error(error);
      await this.feedback.presentAlert('Package', null, `The package could not be saved.\n${(error as Error).message}`);
    }
  }

  /** Gives the new package's id. An item that can't be saved is left out. */
  private async save(library: string, say: (message: string) => void): Promise<string> {
    const documents: string[] = [];
    for (const [path, type] of builtCollections) {
      const items = await this.database.collection(path).get();
      say(`saving ${items.length} ${type} assets`);
      for (const item of items) {
        const asset = documentAsset(path, type, item, this.theme.images().inappicon, new Date());
        const id = await this.createAsset(library, asset).catch((error: unknown) => console.error(error));
        if (id) documents.push(id);
        else await this.feedback.presentToast(`Error creating ${type} asset`, 1000);
      }
    }
    const lists = async (from: typeof themeLists) => {
      const ids: string[] = [];
      for (const list of from) {
        say(`saving ${list.label}`);
        const settings = await this.database.doc(list.document).get();
        if (!settings) continue;
        const asset = listAsset(list, settings[list.field] ?? [], this.theme.images().inappicon, new Date());
        const id = await this.createAsset(library, asset).catch((error: unknown) => console.error(error));
        if (id) ids.push(id);
      }
      return ids;
    };
    const assets = { documents, themeLists: await lists(themeLists), discountCodes: await lists([discountCodesList]) };
    say('adding package');
    const { id } = await this.connector.firestore.collection(`${library}/packages`).add(newPackage(assets));
    await this.connector.getAssets().catch((error: unknown) => console.error(error));
    await new Promise((resolve) => setTimeout(resolve, settling));
    return id;
  }

  /** An item that is in the library under its own id keeps the name and description that it has there. */
  private async createAsset(library: string, asset: PlatformAssetRecord): Promise<string> {
    const known = asset.assetId && this.connector.firestore.doc<Data>(`${library}/assets/${asset.assetId}`);
    const existing = known && (await known.get());
    if (!existing) return (await this.connector.firestore.collection(`${library}/assets`).add(asset)).id;
    await known.set({ ...asset, name: existing['name'], description: existing['description'] });
    return known.id;
  }
}
