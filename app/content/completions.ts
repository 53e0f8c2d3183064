import { Injectable, effect, inject, signal, untracked } from '@angular/core';
import { DocumentError } from '#domain/documents';
import { AuthService } from '../core/auth.service';
import { everyMinute } from '../core/clock';
import { storedList } from '../core/stored-list';
import { deviceStore } from '../platform/files/device-store';
import { DATABASE } from '../platform/hosts';
import { type ContentEngagementRecord, engagementPath } from './engagement';

interface Completion {
  id: string;
  uid: string;
  page: string;
  title: string | null;
  date: Date;
}

const nameOf = (uid: string | null, page: string) => `${uid} ${page}`;

/** The pages that members have completed, kept on this device until that is stored. What fails is tried again each minute. */
@Injectable({ providedIn: 'root' })
export class Completions {
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly held = storedList(deviceStore<Completion>('completed'));
  /** Stored since, which lists that were read before can't know without a connection. */
  private readonly stored = signal<readonly string[]>([]);
  private readonly underWay = new Set<string>();

  constructor() {
    effect(() => {
      const uid = this.auth.uid();
      if (!uid || !everyMinute()) return;
      for (const one of this.held()) if (one.uid === uid) untracked(() => void this.store(one));
    });
  }

  add(page: string, title: string | null): void {
    const uid = this.auth.uid();
    if (!uid) return;
    const id = nameOf(uid, page);
    this.held.update((all) => [...all.filter((one) => one.id !== id), { id, uid, page, title, date: new Date() }]);
  }

  /** Whether this person has completed it, which lists may not tell yet. */
  has(page: string): boolean {
    const id = nameOf(this.auth.uid(), page);
    return this.stored().includes(id) || this.held().some((one) => one.id === id);
  }

  /** Lists tell of these by now, also when staff take one back. */
  listed(pages: readonly string[]): void {
    const ids = pages.map((page) => nameOf(this.auth.uid(), page));
    const others = this.stored().filter((id) => !ids.includes(id));
    if (others.length < this.stored().length) this.stored.set(others);
  }

  private async store({ id, uid, page, title, date }: Completion): Promise<void> {
    if (this.underWay.has(id)) return;
    this.underWay.add(id);
    try {
      const path = engagementPath(uid, page);
      await this.database.transaction(async (transaction) => {
        const stored = await transaction.get<ContentEngagementRecord>(path);
        const before = stored ?? { id: page, title, time: 0, ctaClicked: null, date };
        transaction.set(path, { ...before, complete: true });
      });
      this.stored.update((all) => [...all, id]);
      this.forget(id);
    } catch (error) {
      console.warn(error);
      if (error instanceof DocumentError && (error.code === 'denied' || error.code === 'invalid')) this.forget(id);
    } finally {
      this.underWay.delete(id);
    }
  }

  private forget(id: string): void {
    this.held.update((all) => all.filter((one) => one.id !== id));
  }
}
