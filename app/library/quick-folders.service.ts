/*
 * Uploads the picked files, turns them into records and writes these in one transaction, together
 * with the menu entries that lead to them. Both public methods pass `create` a function that
 * builds the records, which runs after the uploads because the records are made from the uploaded
 * addresses. What was uploaded and built is remembered by object identity, so a retry must pass
 * the same array with the same file objects to profit from it.
 */
import { Injectable, inject } from '@angular/core';
import { type Data, newId } from '#domain/documents';
import type { Installed } from '#domain/library/installing';
import { quickContent } from '#domain/library/quick-content';
import { quickProducts } from '#domain/library/quick-products';
import { type QuickFolderFile, returnCollections, returnContainerPaymentConfig, returnContainers } from '#domain/library/quick-folders';
import type { MenuEntry } from '#domain/menu';
import { type SubscribableRecord, subscribablesPath } from '#domain/subscriptions';
import { PaymentService } from '../core/payment.service';
import { MediaUploadService } from '../kit/media/media-upload.service';
import type { Transaction } from '../platform/documents/database';
import { DATABASE } from '../platform/hosts';
import { providerPlans } from '../subscriptions/staff/provider-plans';

/** What folders become: records by path, and where people find them. */
interface Made {
  /**
   * Keyed by the full path of the document, so two records with the same path would become one,
   * the later.
   */
  records: Record<string, Data>;
  subscribables: SubscribableRecord[];
  features: MenuEntry[];
  utilities: MenuEntry[];
}

/** Makes pages and products of the folders that somebody picked on their computer. */
@Injectable({ providedIn: 'root' })
export class QuickFolders {
  private readonly database = inject(DATABASE);
  private readonly payments = inject(PaymentService);
  private readonly provider = providerPlans();
  private readonly uploads = inject(MediaUploadService);

  /** Whoever tries it again after a failure gets the same files and records, once. */
  private readonly sent = new WeakMap<QuickFolderFile, string>();
  /**
   * The key is the array itself. A new array with the same files builds its records again, though
   * the files in it aren't uploaded a second time.
   */
  private readonly made = new WeakMap<readonly QuickFolderFile[], Made>();

  /** Pages, what sells them and how they are found come together, once all their files are there. */
  autoCreateContent(files: readonly QuickFolderFile[], location: string | null): Promise<Installed> {
    const names = returnContainers(files).map(({ name }) => name);
    const isSubscribed = names.some((name) => returnContainerPaymentConfig(name).subscribablePrice);
    // This comes before `create`, so that nothing is uploaded for content that can't be sold. One
    // container with a price is enough to stop them all.
    if (isSubscribed && !this.payments.stripeKeyAvailable()) return Promise.resolve(noPayments);
    return this.create(files, (stored) => {
      const all = names.map((name) => quickContent(name, stored, location));
      return {
        records: Object.assign({}, ...all.map(({ records }) => records)),
        subscribables: all.flatMap(({ subscribable }) => subscribable ?? []),
        features: all.flatMap(({ features }) => features),
        utilities: all.flatMap(({ utilities }) => utilities),
      };
    });
  }

  autoCreateProducts(files: readonly QuickFolderFile[]): Promise<Installed> {
    return this.create(files, (stored) => ({
      records: Object.assign({}, ...returnCollections(stored).map(({ name }) => quickProducts(name, stored))),
      subscribables: [],
      features: [],
      utilities: [],
    }));
  }

  private async create(files: readonly QuickFolderFile[], make: (stored: readonly QuickFolderFile[]) => Made): Promise<Installed> {
    if (!files.length) return noFolder;
    // If an upload fails, this throws before anything is remembered here. The next try then goes
    // on with the files that are still to be sent.
    const made = this.made.get(files) ?? make(await this.stored(files));
    this.made.set(files, made);
    // A shallow copy, so that the subscribables added below don't end up in the remembered
    // records. `forNew` is asked again at each try.
    const records = { ...made.records };
    // These are added behind the others, so the first key stays that of a made record where there
    // is one. `store` uses that first key to recognise an earlier try.
    for (const one of made.subscribables) records[`${subscribablesPath}/${one.id}`] = { ...one, ...(await this.provider.forNew(one)) };
    await this.store(records, made);
    return { outcome: 'written' };
  }

  /** The same files, with their address in the place of what they hold. */
  private async stored(files: readonly QuickFolderFile[]): Promise<QuickFolderFile[]> {
    const there: QuickFolderFile[] = [];
    for (const file of files) {
      // Each upload gets a new id in its path, so sending a file twice would leave two copies. The
      // original file is the key, not the copy with the new address. Files are sent one after the
      // other, and one without a `url` passes through unchanged.
      if (file.url && !this.sent.has(file)) this.sent.set(file, await this.uploads.uploadMedia(file.url, `media/${newId()}`));
      there.push(file.url ? { ...file, url: this.sent.get(file) } : file);
    }
    return there;
  }

  private async store(records: Record<string, Data>, menus: Pick<Made, 'features' | 'utilities'>): Promise<void> {
    // All records and menu entries go in together, so finding the first record proves that the
    // rest is there too. Without that check a retry would append the menu entries a second time.
    await this.database.transaction(async (transaction: Transaction) => {
      // An earlier try may have come through although its answer was lost
      if (await transaction.get(Object.keys(records)[0]!)) return;
      const theme = await transaction.get<Data>('theme/theme');
      // Appends to the list that was read in this transaction: [a] with the new entry b gives [a,
      // b]. Without new entries it gives no field at all, so the merge leaves that list alone.
      const behind = (field: string, entries: MenuEntry[]) => (entries.length ? { [field]: [...(theme?.[field] ?? []), ...entries] } : {});
      // As long as it is empty, it is turned off
      const isFirst = menus.utilities.length && !theme?.['utilities']?.length;
      // Only the first utilities show the menu. Where it already has entries, the setting stays as
      // it is, even if it is hidden.
      const shown = isFirst ? { theme: { booleanutilitymenuhidden: false } } : {};
      const lists = { ...behind('pages', menus.features), ...behind('utilities', menus.utilities), ...shown };
      for (const [path, record] of Object.entries(records)) transaction.set(path, record);
      // Products bring no menu entries, so the theme isn't written for them.
      if (Object.keys(lists).length) transaction.merge('theme/theme', lists);
    });
  }
}

const noFolder: Installed = { outcome: 'skipped', reason: 'No folder was chosen for it.' };
export const noPayments: Installed = { outcome: 'skipped', reason: 'It needs card payments, which aren’t set up.' };
