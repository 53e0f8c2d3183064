/*
 * Turns rows that other pages hand over into a table with chosen columns, and saves that as a CSV
 * file. The rows are taken once, during construction, when a preset and the page's query also fill
 * in the first choices. Making the table sorts and filters the rows and then adds up the totals;
 * an export makes it again before it writes the lines. Both go through the cells in batches.
 * Headings and row keys are two lists matched by index, so a change to the columns must keep them
 * in step.
 */
import { NgTemplateOutlet } from '@angular/common';
import { Component, computed, inject, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonChip } from '@ionic/angular/ion-chip';
import { IonFab } from '@ionic/angular/ion-fab';
import { IonFabButton } from '@ionic/angular/ion-fab-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { IonProgressBar } from '@ionic/angular/ion-progress-bar';
import { dateText, dayjs } from '#domain/dates';
import type { Data } from '#domain/documents';
import { presetFor } from '#domain/export/presets';
import { type OrderType, addToTotals, csvLine, isItemToBeIncluded, orderArray } from '#domain/export/table';
import { pathsIn, readable, valueOf } from '#domain/export/values';
import { returnCutOffDates } from '#domain/periods';
import { DynamicCtaHelpersService } from '../content/dynamic-cta-helpers.service';
import { pageQuery } from '../core/address';
import { AnalyticsService } from '../core/analytics.service';
import { LocationService } from '../core/location.service';
import { ChoiceFieldComponent } from '../kit/choice-field.component';
import { DateFieldComponent } from '../kit/date-field.component';
import { MemberPageComponent } from '../kit/page/member-page.component';
import { namePage } from '../kit/page/page-name';
import { PressedDirective } from '../kit/pressed.directive';
import { type Move, ReorderListComponent, moved } from '../kit/reorder-list.component';
import { RowsInViewComponent } from '../kit/rows-in-view.component';
import { StaffPageComponent } from '../kit/staff-page.component';
import { Overlays } from '../platform/overlays/overlays.service';
import { noFileHere, saveFile } from '../platform/files/save-file';
import { isNative } from '../platform/phone/device';
import { ExportStepComponent } from './export-step.component';

/** How many rows are worked on before the page may answer again. */
const batchSize = 1000;

const pageName = { name: 'Exporter', icon: 'download' };

const orderTypes = [
  { value: 'date', label: 'Date' },
  { value: 'string', label: 'Text' },
  { value: 'number', label: 'Number' },
];

/** Makes a table of whatever rows were handed over, and a file of that. */
@Component({
  selector: 'app-exporter',
  imports: [
    ChoiceFieldComponent,
    DateFieldComponent,
    ExportStepComponent,
    IonButton,
    IonChip,
    IonFab,
    IonFabButton,
    IonIcon,
    IonInput,
    IonItem,
    IonProgressBar,
    MemberPageComponent,
    NgTemplateOutlet,
    PressedDirective,
    ReorderListComponent,
    RowsInViewComponent,
    StaffPageComponent,
  ],
  templateUrl: './exporter.component.html',
  styleUrl: './exporter.component.css',
})
export class ExporterComponent {
  private readonly locations = inject(LocationService);
  private readonly overlays = inject(Overlays);
  private readonly query = pageQuery();
  /**
   * Has to stand above the preset, which needs these rows. Taking them calls inject, which works
   * only during construction.
   */
  private readonly passedRows = takeRows();
  private readonly preset = presetFor(this.query.get('dataType'), this.passedRows);

  protected readonly user = !!this.query.get('user');
  protected readonly pageName = pageName;
  protected readonly array = signal<readonly Data[]>(this.preset?.rows ?? this.passedRows);
  protected readonly allKeys = signal<readonly { key: string; example: string }[]>([]);
  /**
   * A preset's columns are pairs of heading and key; without a preset there are no columns at
   * first.
   */
  protected readonly selectedKeys = signal<readonly string[]>(this.preset?.columns.map(([, key]) => key) ?? []);
  protected readonly colheadings = signal<readonly string[]>(this.preset?.columns.map(([heading]) => heading) ?? []);
  /**
   * Starts from the selected keys and so must be declared after them. Entry n belongs to heading
   * n; null is a column without a key.
   */
  protected readonly rowdatakey = signal<readonly (string | null)[]>(this.selectedKeys());
  /** The rows that the choices leave, as of the last time that the table was made. */
  protected readonly csvData = signal<readonly Data[]>([]);
  /**
   * Empty while a sum is being worked out, and filled only by the latest run.
   */
  protected readonly totalsrow = signal<readonly number[]>([]);
  /** How far the work on all rows is, from 0 to 1. */
  protected readonly progress = signal<number | null>(null);
  protected readonly saving = signal(false);

  protected readonly rangeProperty = signal<string | null>(this.preset?.rangeProperty ?? null);
  protected readonly rangeStart = signal<Date | null>(null);
  protected readonly rangeEnd = signal<Date | null>(null);
  protected readonly filterProperty = signal<string | null>(null);
  protected readonly filterValue = signal('');
  protected readonly orderType = signal<OrderType | null>(null);
  protected readonly orderProperty = signal<string | null>(null);
  protected readonly newcolheading = signal('');
  protected readonly fileName = signal(this.query.get('exportFileName') ?? '');

  protected readonly selectingRelevantKeys = signal(true);
  protected readonly showExampleKeyValue = signal(false);
  protected readonly orderTypes = orderTypes;
  /**
   * Arrow functions, so that "this" stays bound when one is passed on as a value.
   */
  protected readonly choices = {
    range: (key: string | null) => this.selectRangeKey(key),
    filter: (key: string | null) => this.selectFilterKey(key),
    sort: (key: string | null) => this.selectSortKey(key),
  };
  /**
   * Joins the two lists by index. A column with an empty heading and the key "name" gets the label
   * "name".
   */
  protected readonly columns = computed(() =>
    this.colheadings().map((heading, index) => ({
      heading,
      key: this.rowdatakey()[index] ?? null,
      label: heading || this.rowdatakey()[index],
    })),
  );
  /**
   * Number of the latest call of constructCsv; a call that finds another number here knows that it
   * has been overtaken.
   */
  private run = 0;

  constructor() {
    if (!this.user) namePage(() => pageName);
    // Must come before selectAllKeys, which takes its keys from what is found here.
    this.getProperties(0);
    // Must come before constructCsv, which reads the dates as soon as it is called.
    this.setPeriod();
    void this.constructCsv();
    if (this.query.get('autoConfig')) {
      this.selectAllKeys();
      this.autocreateCols();
    }
  }

  private setPeriod() {
    const period = this.query.get('timeRange');
    if (!period) return;
    const { rangeStart, rangeEnd } = returnCutOffDates(period, this.query.get('timeRangeModifier'));
    // Without a start or end from the period, on 10 March the range runs from 3 March 00:00 to the
    // last moment of 10 March.
    this.rangeStart.set(rangeStart ?? dayjs().startOf('day').subtract(7, 'day').toDate());
    this.rangeEnd.set(rangeEnd ?? dayjs().endOf('day').toDate());
  }

  /** Offers the keys of this row. */
  protected getProperties(row: number) {
    // Only this one row is looked at, so keys that only other rows have aren't offered. A row
    // number past the end empties the list.
    const sample = this.array()[row];
    this.allKeys.set(sample ? pathsIn(sample).map((key) => ({ key, example: readable(valueOf(sample, key)) })) : []);
  }

  protected removeRow(row: number) {
    // The number counts in the sorted full list, not in the filtered table, which changes only
    // when it is next made.
    this.array.update((rows) => rows.toSpliced(row, 1));
  }

  protected toggleKey(key: string) {
    this.selectedKeys.update((keys) => [...keys, key]);
  }

  protected removeKey(index: number) {
    // Goes by position, so of a key that was added twice only this one disappears.
    this.selectedKeys.update((keys) => keys.toSpliced(index, 1));
  }

  protected selectAllKeys() {
    // A Set keeps the first place of each key: with "b" chosen and "a", "b", "c" on offer the
    // result is "b", "a", "c".
    this.selectedKeys.update((keys) => [...new Set([...keys, ...this.allKeys().map(({ key }) => key)])]);
  }

  protected autocreateCols() {
    // Replaces whatever columns there were; each key path serves as its own heading.
    this.colheadings.set(this.selectedKeys());
    this.rowdatakey.set(this.selectedKeys());
  }

  protected addCol() {
    if (!this.newcolheading()) return;
    this.setColumns([...this.columns(), { heading: this.newcolheading(), key: null }]);
    this.newcolheading.set('');
  }

  protected async editColName(index: number) {
    const name = await this.overlays.typed('Name column', 'Ok', { value: this.colheadings()[index] });
    // Null leaves the heading as it was. An empty text would be taken over, and the label then
    // falls back to the key.
    if (name !== null) this.colheadings.update((headings) => headings.with(index, name));
  }

  protected deleteCol(index: number) {
    this.setColumns(this.columns().toSpliced(index, 1));
  }

  protected reorderCols(move: Move) {
    this.setColumns(moved(this.columns(), move));
  }

  protected addRowKey(index: number, key: string | null) {
    this.setColumns(this.columns().with(index, { ...this.columns()[index]!, key }));
  }

  /**
   * Splits the pairs into both lists at once, which keeps them equally long. Labels are dropped
   * here, since columns works them out again.
   */
  private setColumns(columns: readonly { heading: string; key: string | null }[]) {
    this.colheadings.set(columns.map(({ heading }) => heading));
    this.rowdatakey.set(columns.map(({ key }) => key));
  }

  protected selectRangeKey(key: string | null) {
    this.rangeProperty.set(key);
    void this.constructCsv();
  }

  protected selectFilterKey(key: string | null) {
    // Works as a switch: while "name" is chosen, a call with "age" only clears the choice, and the
    // next call sets a new one. Sorting does the same.
    this.filterProperty.update((chosen) => (chosen ? null : key));
    void this.constructCsv();
  }

  protected selectSortKey(key: string | null) {
    this.orderProperty.update((chosen) => (chosen ? null : key));
    void this.constructCsv();
  }

  protected setOrderType(type: OrderType | null) {
    this.orderType.set(type);
    void this.constructCsv();
  }

  protected setFilterValue(value: string) {
    this.filterValue.set(value);
    void this.constructCsv();
  }

  /**
   * Widens the date to whole days, so that rows from the first and last day count in full: an end
   * of 3 March 14:00 becomes the last millisecond of 3 March. Null opens that end. The table isn't
   * made anew here.
   */
  protected setRange(end: 'rangeStart' | 'rangeEnd', date: Date | null) {
    const day = date && dayjs(date);
    this[end].set(day && (end === 'rangeStart' ? day.startOf('day') : day.endOf('day')).toDate());
  }

  protected clearDates() {
    this.rangeStart.set(null);
    this.rangeEnd.set(null);
  }

  /** Makes the table anew. A later call overtakes an earlier one. */
  protected async constructCsv(): Promise<void> {
    // Read once, so that sorting and filtering go by the same choices.
    const choice = {
      rangeProperty: this.rangeProperty(),
      rangeStart: this.rangeStart(),
      rangeEnd: this.rangeEnd(),
      filterProperty: this.filterProperty(),
      filterValue: this.filterValue(),
      orderType: this.orderType(),
      orderProperty: this.orderProperty(),
    };
    // The sorted order is written back, so row numbers given to removeRow and getProperties count
    // in the new order.
    this.array.set(orderArray(this.array(), choice));
    this.csvData.set(this.array().filter((row) => isItemToBeIncluded(row, choice)));
    // Old totals go at once, so that they don't stand under the new rows while the sum is running.
    this.totalsrow.set([]);
    const totals: number[] = [];
    // If run 1 is pausing after 1000 rows when another call makes this 2, run 1 stops at its next
    // check.
    const run = ++this.run;
    await this.eachRow(
      (cells) => addToTotals(totals, cells),
      () => run === this.run,
    );
    // Checked again, because eachRow also resolves for a run that gave up halfway, with totals
    // that cover only part of the rows.
    if (run === this.run) this.totalsrow.set(totals);
  }

  /** Goes through the cells of all rows in the table while they are wanted, and lets the page answer meanwhile. */
  private async eachRow(work: (cells: unknown[], row: Data) => void, isWanted = () => true) {
    // Both lists are replaced and not altered in place elsewhere, so these references stay the
    // same through the pauses, whatever is chosen meanwhile.
    const [rows, keys] = [this.csvData(), this.rowdatakey()];
    for (let from = 0; from < rows.length; from += batchSize) {
      // No pause before the first batch. With 2500 rows it pauses at 1000 and 2000, showing 0.4
      // and 0.8; up to 1000 rows run in one go.
      if (from) {
        this.progress.set(from / rows.length);
        // A timer lets the browser paint and take input; a promise that is already resolved
        // wouldn't.
        await new Promise((resolve) => setTimeout(resolve));
        // Leaves the progress alone, since the newer run sets and clears it.
        if (!isWanted()) return;
      }
      for (const row of rows.slice(from, from + batchSize))
        work(
          keys.map((key) => valueOf(row, key)),
          row,
        );
    }
    this.progress.set(null);
  }

  /** The clocks of the place that it is about. */
  private zoneOf({ location, activeLocation }: Data): string | undefined {
    return this.locations.returnLocationObjectFromId(this.locations.standing(location ?? activeLocation))?.openingHoursTz;
  }

  /** A file that was asked for comes, whatever is chosen for the next one meanwhile. */
  protected async quickExport() {
    if (isNative()) return void this.overlays.tell({ message: noFileHere });
    this.saving.set(true);
    // Brings in dates that were changed since the table was last made. If a later call overtakes
    // this one, csvData already holds that call's rows.
    await this.constructCsv();
    const headings = this.colheadings();
    // Without columns the file has no heading line.
    const lines = headings.length ? [csvLine(headings)] : [];
    // Passes no isWanted, so a later constructCsv can't cut the file short.
    await this.eachRow((cells, row) => lines.push(csvLine(cells, headings.length || undefined, this.zoneOf(row))));
    saveFile(new Blob([lines.join('\r\n')]), `${this.fileName() || 'newdata'}.csv`);
    this.saving.set(false);
  }

  protected returnJsonString = (row: Data) => JSON.stringify(row);
  protected cell = (row: Data, key: string | null) => readable(valueOf(row, key));
  protected day = (date: Date | null) => dateText(date);
}

/** Stands for nothing handed over: no list at all is something else than an empty one. */
export const nothing: Data[] = [];

/** What was handed over is taken once. */
function takeRows(): Data[] {
  const [analytics, elements] = [inject(AnalyticsService), inject(DynamicCtaHelpersService)];
  // Copies, because the next line empties the first of these arrays in place. Rows in the first
  // source win, and the second is then dropped unread.
  const rows = elements.export.length ? [...elements.export] : [...analytics.csvDataExporterArray];
  elements.export.length = 0;
  // Has to be this very array: the page around the exporter compares by identity to see whether
  // something was handed over.
  analytics.csvDataExporterArray = nothing;
  return rows;
}
