import { Injectable, inject } from '@angular/core';
import type { ContentPageRecord } from '#domain/content';
import { asInCollection } from '#domain/collections';
import type { Data } from '#domain/documents';
import { type DynamicPage, audienceOf, dynamicPage, listedBy } from '#domain/dynamic-elements';
import { type Asking, type DynamicRead, dynamicRead, pageSize } from '#domain/dynamic-query';
import { splitPath } from '#domain/paths';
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
  /** Whether others follow. */
  more: boolean;
}

type Picker = (records: Data[]) => Promise<Data[]>;
const everything: Picker = async (records) => records;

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
    const theirs = all ? everything : this.audience();
    if (read?.kind !== 'query') return { records: await this.read(read, null, theirs), after, more: false };
    const size = pageSize(section);
    const records: Data[] = [];
    // One more than is shown tells whether others follow. Where hundreds are for others, more are read each time
    for (let [last, limit] = [after, size + 1]; ; limit *= 2) {
      const found = await this.read({ ...read, query: { ...read.query, limit } }, last);
      records.push(...(await theirs(found)));
      if (found.length < limit || records.length > size) return { records: records.slice(0, size), after, more: records.length > size };
      last = found.at(-1)!;
    }
  }

  /** Pickers the records that members' lists would show this person, too. Each collection of theirs may be for a segment. */
  private audience(): Picker {
    const known = new Map<string, Promise<Data[]>>();
    const collectionsAt = (path: string) => {
      if (!known.has(path)) known.set(path, this.database.collection<Data>(path).get());
      return known.get(path)!;
    };
    const isFor = async (record: Data) => {
      const feature = listedBy(splitPath(this.database.pathOf(record)).collection);
      if (!feature) return true;
      const collections = await collectionsAt(feature.collections.path);
      const met = asInCollection(feature, record, this.auth.mygroups(), (id) => collections.find((one) => one['id'] === id));
      return this.auth.checkAssetRestrictedPassed(audienceOf(met));
    };
    return async (records) => {
      const shown = await Promise.all(records.map(isFor));
      return records.filter((_, place) => shown[place]);
    };
  }

  /** The elements for what was found. */
  defineDynamicCtas(section: ContentPageRecord, asking: Asking, { records, after, more }: Found): DynamicPage {
    return dynamicPage(section, records, { later: !!after, more }, asking, this.templates.render);
  }

  /** The first records that a section finds. */
  getDynamicDataByType(section: ContentPageRecord, asking: Asking): Promise<Data[]> {
    return this.read(dynamicRead(section, asking));
  }

  private async read(read: DynamicRead | null, after: Data | null = null, theirs = everything): Promise<Data[]> {
    if (!read) return [];
    if (read.kind === 'query') {
      const first = queryOf(this.database, read.query);
      // The record stands for its place as it is stored, where a price may be text
      return (after ? first.startAfter(after) : first).get();
    }
    if (read.kind === 'nearby') {
      const found = (await Promise.all(read.queries.map((query) => queryOf(this.database, query).get()))).flat();
      return theirs(found.filter((record) => this.distance(record, read) <= read.metres));
    }
    const document = await this.database.doc(read.path).get();
    if (!document || !(await theirs([document])).length) return [];
    const value = read.property ? read.property.split('.').reduce<Data | undefined>((part, key) => part?.[key], document) : document;
    return [value ?? {}].flat();
  }

  private distance(record: Data, { field, center }: { field: string; center: [number, number] }): number {
    const stored = String(valueAt({ path: '', id: '', data: record }, keysOf(field)) ?? '');
    const [latitude, longitude] = this.geohash.decodeGeohash(stored).split(',').map(Number);
    return this.geohash.distanceBetween(center, [latitude, longitude]) * 1000;
  }
}
