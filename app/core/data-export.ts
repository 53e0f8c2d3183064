import { inject } from '@angular/core';
import { Router } from '@angular/router';
import type { Data } from '#domain/documents';
import { Overlays } from '../platform/overlays/overlays.service';
import { AnalyticsService } from './analytics.service';
import { DateRangeSelectPopover } from './date-range-select.popover';

/** Asks staff for a period, and takes these records to the page that makes a file of those in it. */
export function dataExport() {
  const [analytics, overlays, router] = [inject(AnalyticsService), inject(Overlays), inject(Router)];
  return async (records: readonly Data[], dataType: string, exportFileName = dataType) => {
    const { data, role } = await overlays.openPopover<object, { period: string | null; timeframe: number | null }>(DateRangeSelectPopover);
    if (role !== 'run') return;
    analytics.csvDataExporterArray = [...records];
    await router.navigate(['/csv-data-exporter'], {
      queryParams: { timeRange: data?.period || '', timeRangeModifier: data?.timeframe || '', dataType, exportFileName },
    });
  };
}
