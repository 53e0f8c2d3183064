import { Injectable, inject, signal } from '@angular/core';
import type { CodePageRecord } from '#domain/code-blocks';
import { DATABASE } from '../platform/hosts';

/** What staff wrote themselves, and every page needs to know of. */
@Injectable({ providedIn: 'root' })
export class CodePages {
  private readonly database = inject(DATABASE);
  private readonly stored = signal<CodePageRecord[]>([]);
  readonly pages = this.stored.asReadonly();
  private loading?: Promise<CodePageRecord[]>;

  /** Follows the pages for good, and resolves with the first answer. */
  load(): Promise<CodePageRecord[]> {
    return (this.loading ??= new Promise((resolve, reject) => {
      this.database.collection<CodePageRecord>('pages').follow((pages) => {
        this.stored.set(pages);
        resolve(pages);
      }, reject);
    }));
  }
}
