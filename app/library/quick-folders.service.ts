import { Injectable, inject } from '@angular/core';
import type { Data } from '#domain/documents';
import type { Installed } from '#domain/library/installing';
import { quickContent } from '#domain/library/quick-content';
import { quickProducts } from '#domain/library/quick-products';
import {
  type QuickFolderFile,
  fetchContentCollectionName,
  fetchContentName,
  fetchProductName,
  returnCollections,
  returnContainers,
  returnProductsByCollection,
} from '#domain/library/quick-folders';
import type { MenuEntry } from '#domain/menu';
import { subscribablesPath } from '#domain/subscriptions';
import { MediaUploadService } from '../kit/media/media-upload.service';
import type { Transaction } from '../platform/documents/database';
import { DATABASE } from '../platform/hosts';
import { providerPlans } from '../subscriptions/staff/provider-plans';

/** Makes pages and products of the folders that somebody picked on their computer. */
@Injectable({ providedIn: 'root' })
export class QuickFolders {
  private readonly database = inject(DATABASE);
  private readonly provider = providerPlans();
  private readonly uploads = inject(MediaUploadService);

  /** Pages, what sells them and how they are found come together, once all their files are there. */
  async autoCreateContent(files: readonly QuickFolderFile[], location: string | null): Promise<Installed> {
    if (!files.length) return noFolder;
    for (const { name } of returnContainers(files)) {
      const own = files.filter((file) => fetchContentCollectionName(file) === name);
      const made = quickContent(name, await this.stored(own, fetchContentName), location);
      const { subscribable } = made;
      const records: Record<string, Data> = { ...made.records };
      if (subscribable)
        records[`${subscribablesPath}/${subscribable.id}`] = { ...subscribable, ...(await this.provider.forNew(subscribable)) };
      await this.store(records, made);
    }
    return { outcome: 'written' };
  }

  async autoCreateProducts(files: readonly QuickFolderFile[]): Promise<Installed> {
    if (!files.length) return noFolder;
    for (const { name } of returnCollections(files)) {
      const pictures = await this.stored(returnProductsByCollection(files, name), (file) => fetchProductName(file).replace(' ', ''));
      await this.store(quickProducts(name, pictures));
    }
    return { outcome: 'written' };
  }

  /** The same files, with their address in the place of what they hold. */
  private async stored(files: readonly QuickFolderFile[], name: (file: QuickFolderFile) => string): Promise<QuickFolderFile[]> {
    const there: QuickFolderFile[] = [];
    for (const [place, file] of files.entries()) {
      const path = `media/${name(file)}${Date.now()}${place}`;
      there.push(file.url ? { ...file, url: await this.uploads.uploadMedia(file.url, path) } : file);
    }
    return there;
  }

  private async store(records: Record<string, Data>, menus: { features?: MenuEntry[]; utilities?: MenuEntry[] } = {}): Promise<void> {
    await this.database.transaction(async (transaction: Transaction) => {
      const theme = await transaction.get<Data>('theme/theme');
      const behind = (field: string, entries: MenuEntry[] = []) =>
        entries.length ? { [field]: [...(theme?.[field] ?? []), ...entries] } : {};
      // As long as it is empty, it is turned off
      const isFirst = menus.utilities?.length && !theme?.['utilities']?.length;
      const shown = isFirst ? { theme: { booleanutilitymenuhidden: false } } : {};
      const lists = { ...behind('pages', menus.features), ...behind('utilities', menus.utilities), ...shown };
      for (const [path, record] of Object.entries(records)) transaction.set(path, record);
      if (Object.keys(lists).length) transaction.merge('theme/theme', lists);
    });
  }
}

const noFolder: Installed = { outcome: 'skipped', reason: 'No folder was chosen for it.' };
