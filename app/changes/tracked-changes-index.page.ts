import { Component, computed } from '@angular/core';
import { pageQuery } from '../core/address';
import { HistoryTab } from '../kit/history-tab.component';
import { StaffPageComponent } from '../kit/staff-page.component';

/** What staff have changed, or with a path in the address what they have changed there: "pages-ab12". */
@Component({
  selector: 'app-tracked-changes-index',
  imports: [HistoryTab, StaffPageComponent],
  template: `
    <app-staff-page heading="Tracked Changes" badge="Manager" backTo="/controls">
      <app-history-tab [path]="pathTracker()" />
    </app-staff-page>
  `,
})
export class TrackedChangesIndexPage {
  private readonly query = pageQuery();
  protected readonly pathTracker = computed(() => this.query.get('path')?.replaceAll('-', '/') ?? null);
}
