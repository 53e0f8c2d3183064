import { Injectable, inject } from '@angular/core';
import { copyOfBookable } from '#domain/bookings';
import { kindIn } from '#domain/changes';
import type { Data } from '#domain/documents';
import { copy } from '#domain/encoding';
import { DATABASE } from '../platform/hosts';
import { AnalyticsService } from './analytics.service';
import { heldRecords } from './held-records';
import { Overlays } from '../platform/overlays/overlays.service';
import { UiFeedbackService } from './ui-feedback.service';

/** A record of a collection that staff keep. */
type Item = Data & { id: string };

/**
 * Fields that a copy doesn't take from its original. `target` is the record that is replaced, null for a new copy. `moves`: the original
 * is deleted. `from`: its id.
 */
export type KeepsOwn<T = Data> = (item: T, target: T | null, moves: boolean, from: string) => Partial<T>;

/** What a copy needs from elsewhere before it is stored. Its item has the copy's id by then. */
export type MadeForCopy<T = Data> = (item: T, target: T | null, moves: boolean) => Promise<Partial<T>>;

/** Asks about people whom the target can't keep. Where it gives false, nothing is merged. */
export type AskedBefore<T = Data> = (item: T, target: T) => Promise<boolean>;

interface Copying {
  asks?: AskedBefore;
  keeps?: KeepsOwn;
  made?: MadeForCopy;
  /** "price and text": what staff read that the target loses. */
  replaces?: string;
  /** And what becomes of that, as a sentence. */
  lost?: string;
}

/** Duplicates records of a collection, and merges one into another. `path` is the collection's, with a "/" at its end. */
@Injectable({ providedIn: 'root' })
export class MergeAssetService {
  private readonly analytics = inject(AnalyticsService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly overlays = inject(Overlays);
  private readonly heldRecords = heldRecords();

  async duplicateItem(item: Item, path: string, type: string, nameField: string, { keeps, made }: Copying = {}): Promise<void> {
    const id = this.database.newId();
    const duplicating = async () => {
      const own = { id, [nameField]: `${item[nameField] ?? ''} [duplicate]` };
      const duplicate = {
        ...copy(item),
        ...keeps?.(item, null, false, item.id),
        ...(await made?.({ ...item, ...own }, null, false)),
        ...own,
      };
      await this.database.doc(path + id).set(duplicate);
      return duplicate;
    };
    const duplicated = made ? this.overlays.busy(duplicating) : duplicating();
    if (await this.feedback.saved(duplicated)) void this.analytics.trackChange(type, path + id, 'duplicate', null, await duplicated);
  }

  async mergeItem(
    item: Item,
    all: readonly Item[],
    type: string,
    path: string,
    nameField: string,
    { asks, keeps, made, replaces, lost: also }: Copying = {},
  ): Promise<void> {
    const kind = kindIn(path.slice(0, -1));
    if (all.length < 2) return this.feedback.presentToast(`Must have more than 1 ${kind} in the collection to merge.`, 2000, 'middle');
    const target = await this.chooseTarget(item, all, kind, nameField);
    if (!target) return;

    const [name, other] = [item, target].map((one) => `"${one[nameField]}"`);
    const { told, both } = await this.heldRecords(path + item.id, name, target.id);
    const moving = told.length ? ['', ...told.map(({ has }) => has), `"Merge and delete" takes that along to ${other}.`] : [];
    if (both.length) moving.push('', ...both);
    const lost = replaces ? [[`The ${replaces} of ${other} are replaced.`, also].filter(Boolean).join(' ')] : [];
    const { role } = await this.overlays.ask({
      header: 'Confirm',
      message: [`Are you sure you want to merge ${name} into ${other}`, ...lost, ...moving].join('\n'),
      cssClass: 'keeps-line-breaks',
      buttons: [
        { text: 'Cancel', role: 'cancel' },
        { text: 'Merge', role: 'merge' },
        { text: 'Merge and delete', role: 'delete' },
      ],
    });
    if (role !== 'merge' && role !== 'delete') return;
    if (asks && !(await asks(item, target))) return;

    const moves = role === 'delete';
    const own = { id: target.id, [nameField]: target[nameField] };
    const merge = async () => {
      const needed = await made?.({ ...item, ...own }, target, moves);
      // Both may have changed while somebody was choosing
      return this.database.transaction(async (transaction) => {
        const [from, into] = await Promise.all([item, target].map(async (one) => (await transaction.get(path + one.id)) ?? one));
        const whole: Data = { ...copy(from!), ...needed, ...own, [nameField]: into![nameField] };
        const merged: Data = { ...whole, ...keeps?.(whole, into!, moves, item.id) };
        if (type === 'pages') this.renewScriptIds(merged);
        // the backend gives it all that hangs on the one that goes
        if (moves) merged['mergedFrom'] = item.id;
        transaction.set(path + target.id, merged);
        this.analytics.noteChange(transaction, type, path + target.id, 'merge', copyOfBookable(into!), copyOfBookable(merged));
        if (!moves) return;
        transaction.delete(path + item.id);
        this.analytics.noteChange(transaction, type, path + item.id, 'merged', copyOfBookable(from!), null);
      });
    };
    if (!(await this.feedback.saved(this.overlays.busy(merge)))) return;
    await this.feedback.presentToast(moves ? 'Merged and deleted' : 'Merged', 1000);
  }

  private async chooseTarget(item: Item, all: readonly Item[], kind: string, nameField: string): Promise<Item | undefined> {
    const others = all.filter(({ id }) => id !== item.id);
    const { role } = await this.overlays.ask({
      header: 'Merge',
      message: `Select ${/^[aeiou]/.test(kind) ? 'an' : 'a'} ${kind} to merge "${item[nameField]}" into;`,
      buttons: [...others.map((other) => ({ text: `${other[nameField] ?? ''}`, role: other.id })), { text: 'Cancel', role: 'cancel' }],
      cssClass: 'many-buttons',
    });
    return others.find(({ id }) => id === role);
  }

  /** Scripts that stay loaded are known by their id, so a copy needs new ones. */
  private renewScriptIds(page: Data): void {
    for (const script of page['scripts'] ?? []) {
      for (const entry of script.attributes ?? []) if (entry.attribute === 'id') entry.value += `-${this.database.newId()}`;
    }
  }
}
