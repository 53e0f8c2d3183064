import { Component, computed, signal } from '@angular/core';
import { pageQuery } from '../core/address';
import { HistoryTab } from '../kit/history-tab.component';
import { StaffPageComponent } from '../kit/staff-page.component';

/** What staff have changed, and what they have done with sales; or with a path in the address what they have changed there: "pages-ab12". */
@Component({
  selector: 'app-tracked-changes-index',
  imports: [HistoryTab, StaffPageComponent],
  template: `
    <app-staff-page heading="Tracked changes" badge="Manager" backTo="/controls" [tabs]="pathTracker() ? [] : tabs" [(tab)]="tab">
      <app-history-tab [path]="pathTracker()" [sales]="tab() === 'sales'" />
    </app-staff-page>
  `,
})
export class TrackedChangesIndexPage {
  protected readonly tabs = [
    { value: 'changes', label: 'Changes' },
    { value: 'sales', label: 'Sales' },
  ];
  protected readonly tab = signal<string | undefined>('changes');
  private readonly query = pageQuery();
  protected readonly pathTracker = computed(() => this.query.get('path')?.replaceAll('-', '/') ?? null);
}
