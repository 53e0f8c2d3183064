import { Component, inject, linkedSignal } from '@angular/core';
import { DynamicCtaHelpersService } from '../content/dynamic-cta-helpers.service';
import { AnalyticsService } from '../core/analytics.service';
import { visits } from '../core/visits';
import { ExporterComponent, nothing } from './exporter.component';

/** Makes a table of whatever rows were handed over. With others it begins anew; who comes back without any finds the last one. */
@Component({
  selector: 'app-csv-data-exporter',
  imports: [ExporterComponent],
  template: `
    @for (table of [table()]; track table) {
      <app-exporter />
    }
  `,
})
export class CsvDataExporterPage {
  private readonly analytics = inject(AnalyticsService);
  private readonly elements = inject(DynamicCtaHelpersService);
  private readonly isHandedOver = () => this.elements.export.length > 0 || this.analytics.csvDataExporterArray !== nothing;

  protected readonly table = linkedSignal<string, object>({
    source: visits(),
    computation: (_, before) => (before && !this.isHandedOver() ? before.value : {}),
  });
}
