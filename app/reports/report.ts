import { DestroyRef, computed, inject, signal } from '@angular/core';
import { Router } from '@angular/router';
import { dayjs } from '#domain/dates';
import type { Data } from '#domain/documents';
import { AnalyticsService } from '../core/analytics.service';
import { DateRangeSelectPopover } from '../core/date-range-select.popover';
import { noFileHere } from '../platform/files/save-file';
import type { Query, Stop } from '../platform/documents/database';
import { DATABASE } from '../platform/hosts';
import { Overlays } from '../platform/overlays/overlays.service';
import { isNative } from '../platform/phone/device';

/** How many records come at a time. A year holds more than anybody could wait for at once, and others wait meanwhile. */
const part = 500;
const mostFollowed = 4;

interface Asked {
  rangeStart: Date | null;
  rangeEnd: Date | null;
  timeRange: string | null;
  timeRangeModifier: number | null;
}

/** What a report reads, and by which date. */
interface ReportSource {
  collection: string;
  date: string;
  /** Whether it goes on with what changes. */
  follow?: boolean;
  /** Where the records are before they are archived. */
  open?: string;
}

interface Also {
  search?(): void;
  clear?(): void;
  /** What else a file has to wait for, and what became of it. */
  rest?(): { loading: boolean; error: Error | null } | null;
}

/**
 * The period that a report is about, and what was found in it. A report of several collections has a source for each.
 *
 *     protected readonly report = report({ orders: { collection: 'ordersArchive', date: 'time', follow: true } });
 *     protected readonly orders = () => this.report.found<OrderRecord>('orders');
 */
export function report<K extends string>(sources: Record<K, ReportSource>, also: Also = {}) {
  const [database, overlays, analytics, router] = [inject(DATABASE), inject(Overlays), inject(AnalyticsService), inject(Router)];
  const startTime = signal<Date | null>(null);
  const endTime = signal<Date | null>(null);
  const asked = signal<Pick<Asked, 'timeRange' | 'timeRangeModifier'> | null>(null);
  const fetched = signal(false);
  const failure = signal<Error | null>(null);
  const parts = signal<Partial<Record<K, Data[][]>>>({});
  const reading = signal(0);
  const unarchived = signal(0);
  let stops: Stop[] = [];
  let run = 0;

  const forget = () => {
    run++;
    for (const stop of stops) stop();
    stops = [];
    parts.set({});
    failure.set(null);
    reading.set(0);
    unarchived.set(0);
  };
  const setDefaults = () => {
    startTime.set(dayjs().startOf('day').subtract(7, 'day').toDate());
    endTime.set(dayjs().endOf('day').toDate());
  };
  setDefaults();
  inject(DestroyRef).onDestroy(forget);

  const put = (name: K, place: number, records: Data[]) =>
    parts.update((all) => ({ ...all, [name]: (all[name] ?? []).toSpliced(place, 1, records) }));

  /** All that a collection has of the period. */
  function within(collection: string, date: string): Query {
    const all = database.collection(collection);
    const [start, end] = [startTime(), endTime()];
    if (!start || !end) return all;
    const [from, to] = [dayjs(start).startOf('day').toDate(), dayjs(end).endOf('day').toDate()];
    return all.where(date, '>=', from).where(date, '<=', to).orderBy(date);
  }

  async function read(name: K, { collection, date, follow, open }: ReportSource) {
    const mine = run;
    const all = within(collection, date);
    if (open)
      stops.push(
        within(open, date)
          .limit(part)
          .follow(({ length }) => mine === run && unarchived.set(length), failure.set),
      );
    reading.update((count) => count + 1);
    try {
      let rest = all;
      for (let place = 0; ; place++) {
        const records = await rest.limit(part).get();
        if (mine !== run) return;
        put(name, place, records);
        const last = records.length === part ? records.at(-1) : undefined;
        // All of a long report would be read a second time, so only its ends go on
        if (follow && (place < mostFollowed || !last)) {
          const range = last ? rest.endAt(last) : rest;
          stops.push(range.follow((now) => mine === run && put(name, place, now), failure.set));
        }
        if (!last) break;
        rest = all.startAfter(last);
      }
    } catch (error) {
      if (mine === run) failure.set(error as Error);
    } finally {
      if (mine === run) reading.update((count) => count - 1);
    }
  }

  /** How many records there are of the period. Only asked after a failure, since all of them are read for it. Null without an answer. */
  async function total(): Promise<number | null> {
    const [first] = (Object.values(parts()) as Data[][][]).flat(2);
    const [names, large] = [Object.keys(sources) as K[], Object.keys(first ?? {})];
    const counts = names.map(async (name) => {
      const { collection, date } = sources[name];
      return (
        await within(collection, date)
          .without(...large.filter((field) => field !== date && field !== 'id'))
          .get()
      ).length;
    });
    return Promise.all(counts).then(
      (all) => all.reduce((sum, one) => sum + one, 0),
      () => null,
    );
  }

  /** Whether a file may be made of so many rows. After a failure that is for staff to say. */
  async function mayTake(rows: number): Promise<boolean> {
    if (isNative()) {
      await overlays.tell({ message: noFileHere });
      return false;
    }
    const rest = also.rest?.();
    if (rest ? !rest.error : !failure()) return true;
    const [here, all] = rest ? [rows, null] : [count(), await overlays.busy(total)];
    if (all === here) return true;
    return overlays.confirm('Download', `Only ${here}${all === null ? '' : ` of ${all}`} are here. Take these?`, 'Take these');
  }

  function search() {
    forget();
    fetched.set(true);
    for (const name of Object.keys(sources) as K[]) void read(name, sources[name]);
    also.search?.();
  }

  const count = computed(() => (Object.values(parts()) as Data[][][]).flat().reduce((sum, records) => sum + records.length, 0));

  return {
    startTime,
    endTime,
    fetched: fetched.asReadonly(),
    loading: computed(() => reading() > 0),
    error: failure.asReadonly(),
    /** How much there is by now. */
    count,
    /** Whether a file would lack what is still on its way. */
    incomplete: computed(() => reading() > 0 || !!also.rest?.()?.loading),
    found: <T = Data>(name: K): T[] => (parts()[name] ?? []).flat() as T[],
    /** How many more there are of this period that aren't archived, as far as they are counted. */
    unarchived: computed(() => (unarchived() < part ? `${unarchived() || ''}` : `${part} or more`)),
    /** Takes away what isn't there any more, in a report that doesn't follow. */
    drop: (name: K, gone: (record: Data) => boolean) =>
      parts.update((all) => ({ ...all, [name]: all[name]?.map((records) => records.filter((record) => !gone(record))) })),
    search,

    async quickTime() {
      const { data, role } = await overlays.openPopover<object, Asked>(DateRangeSelectPopover, { mode: 'report' });
      if (role !== 'save' || !data) return;
      startTime.set(data.rangeStart);
      endTime.set(data.rangeEnd);
      asked.set(data);
      search();
    },

    clear() {
      forget();
      fetched.set(false);
      asked.set(null);
      setDefaults();
      also.clear?.();
    },

    /** Takes rows to where a file is made of them. */
    async export(rows: readonly Data[], dataType: string, exportFileName: string, withPeriod = true) {
      if (!(await mayTake(rows.length))) return;
      analytics.csvDataExporterArray = [...rows];
      const { timeRange = null, timeRangeModifier = null } = (withPeriod && asked()) || {};
      await router.navigate(['/csv-data-exporter'], { queryParams: { dataType, exportFileName, timeRange, timeRangeModifier } });
    },
  };
}

export type Report = Pick<
  ReturnType<typeof report>,
  'startTime' | 'endTime' | 'fetched' | 'loading' | 'incomplete' | 'error' | 'count' | 'unarchived' | 'search' | 'quickTime' | 'clear'
>;
