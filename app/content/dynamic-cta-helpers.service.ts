import { Injectable, inject } from '@angular/core';
import type { ContentPageRecord } from '#domain/content';
import type { Data } from '#domain/documents';
import { type DynamicPage, audienceOf, dynamicPage } from '#domain/dynamic-elements';
import { type Asking, type DynamicRead, dynamicRead, pageSize } from '#domain/dynamic-query';
import { keysOf, valueAt } from '#domain/queries';
import { AuthService } from '../core/auth.service';
import { GeohashService } from '../core/geohash.service';
import { queryOf } from '../platform/documents/query-of';
import { DATABASE } from '../platform/hosts';
import { Templates } from './templates.service';

export interface Found {
  records: Data[];
  /** The record that they follow; null on the first page. */
  after: Data | null;
  /** Whether there may be more pages. */
  pages: boolean;
}

/** Reads what sections ask of the database, and makes elements of it. */
@Injectable({ providedIn: 'root' })
export class DynamicCtaHelpersService {
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly geohash = inject(GeohashService);
  private readonly templates = inject(Templates);

  /** The records behind elements that were exported. The exporter takes them all. */
  readonly export: Data[] = [];

  /**
   * The first page of what a section finds, or the one that follows a record. What isn't for this person leaves no gap. `all`: as somebody
   * whom everything is for.
   */
  async find(section: ContentPageRecord, asking: Asking, after: Data | null = null, all = false): Promise<Found> {
    const read = dynamicRead(section, asking);
    const isFor = (record: Data) => all || this.auth.checkAssetRestrictedPassed(audienceOf(this.database.pathOf(record), record));
    if (read?.kind !== 'query') return { records: await this.read(read, null, isFor), after, pages: false };
    const size = pageSize(section);
    const records: Data[] = [];
    // Where hundreds are for others, more are read each time
    for (let [last, limit] = [after, size]; ; limit *= 2) {
      const found = await this.read({ ...read, query: { ...read.query, limit } }, last);
      records.push(...found.filter(isFor));
      if (found.length < limit || records.length >= size) return { records: records.slice(0, size), after, pages: true };
      last = found.at(-1)!;
    }
  }

  /** The elements for what was found. */
  defineDynamicCtas(section: ContentPageRecord, asking: Asking, { records, after, pages }: Found): DynamicPage {
    return dynamicPage(section, records, { later: !!after, pages }, asking, this.templates.render);
  }

  /** The first records that a section finds. */
  getDynamicDataByType(section: ContentPageRecord, asking: Asking): Promise<Data[]> {
    return this.read(dynamicRead(section, asking));
  }

  private async read(read: DynamicRead | null, after: Data | null = null, isFor = (_record: Data) => true): Promise<Data[]> {
    if (!read) return [];
    if (read.kind === 'query') {
      const first = queryOf(this.database, read.query);
      // The record stands for its place as it is stored, where a price may be text
      return (after ? first.startAfter(after) : first).get();
    }
    if (read.kind === 'nearby') {
      const found = (await Promise.all(read.queries.map((query) => queryOf(this.database, query).get()))).flat();
      return found.filter((record) => isFor(record) && this.distance(record, read) <= read.metres);
    }
    const document = await this.database.doc(read.path).get();
    if (!document || !isFor(document)) return [];
    const value = read.property ? read.property.split('.').reduce<Data | undefined>((part, key) => part?.[key], document) : document;
    return [value ?? {}].flat();
  }

  private distance(record: Data, { field, center }: { field: string; center: [number, number] }): number {
    const stored = String(valueAt({ path: '', id: '', data: record }, keysOf(field)) ?? '');
    const [latitude, longitude] = this.geohash.decodeGeohash(stored).split(',').map(Number);
    return this.geohash.distanceBetween(center, [latitude, longitude]) * 1000;
  }
}
