/*
 * Shows staff the packages, narrowed by an industry tab, and opens the one that is tapped. Two
 * lists work together: `all` covers the whole set and owns the reordering, while `relevant`
 * spreads `all` and replaces its items and its move. The reorder buttons get `all`, and the rows
 * get `relevant`, so a move among the rows is translated into a move in the whole set. Reordering
 * is offered only with more than one package and if each of them may be changed.
 */
import { Component, computed, inject } from '@angular/core';
import { Router } from '@angular/router';
import { industryName } from '#domain/library/assets';
import { AssetLibrary, libraryNote, libraryPackages } from '../core/asset-library.service';
import { CollectionRowsComponent } from '../kit/collections/collection-rows.component';
import type { Stored } from '../kit/collections/row-actions';
import { EmptyComponent } from '../kit/empty.component';
import { ReorderActionsComponent } from '../kit/reorder-actions.component';
import { type Reordering, reordering } from '../kit/reordering';
import { StaffPageComponent } from '../kit/staff-page.component';
import { kindTabs } from './kind-tabs';

/** What can be installed together, in the order in which new businesses are offered it. */
@Component({
  selector: 'package-manager',
  imports: [CollectionRowsComponent, EmptyComponent, ReorderActionsComponent, StaffPageComponent],
  template: `
    <app-staff-page heading="Packages" backTo="/controls/datamanagement" [note]="note()" [tabs]="tabs()" [(tab)]="packageIndustryFilter">
      @if (all.items().length > 1 && mayArrange()) {
        <app-reorder-actions actions [reordering]="all" />
      }
      @if (all.items().length) {
        <app-collection-rows
          nameField="name"
          what="package"
          [line]="line"
          [order]="relevant"
          [rowActions]="[]"
          (opened)="open($event.id)"
        />
      } @else {
        <app-empty
          icon="cloud-download-outline"
          line="Staff make one of the assets that they pick, or of the whole app."
          [of]="library.packages"
        />
      }
    </app-staff-page>
  `,
})
export class PackageManager {
  private readonly assets = inject(AssetLibrary);
  private readonly router = inject(Router);
  protected readonly library = libraryPackages();
  protected readonly note = libraryNote();

  private readonly industries = kindTabs(this.library.allPackageIndustries, industryName);
  /**
   * With null chosen, each package passes the filter in `relevant`, because the fallback there is
   * itself one of the two accepted values.
   */
  protected readonly packageIndustryFilter = this.industries.chosen;
  protected readonly tabs = this.industries.tabs;

  /**
   * The path is a function and the packages are a computed, so later changes of either are seen.
   * The cast skips the compiler's check, so a package must really have the fields that are read
   * from it here: `id`, `ids` and `industry`.
   */
  protected readonly all = reordering(
    () => this.assets.path('packages'),
    computed(() => this.library.packages() as unknown as Stored[]),
    this.assets.documents,
  );
  /** Their order is one for all apps, and a part of each. */
  protected readonly mayArrange = computed(() => this.library.packages().every((one) => this.assets.mayChange(one)));
  /** Those of the chosen industry. One that is moved among them takes the place that the other one has among all. */
  protected readonly relevant: Reordering<Stored> = {
    ...this.all,
    items: computed(() => this.all.items().filter(({ industry }) => [industry, ''].includes(this.packageIndustryFilter() ?? ''))),
    // Both places count within the filtered rows and mean nothing in the whole list. With A, B, C,
    // D in all and only B and D shown, a move from 1 to 0 becomes one from 3 to 1.
    move: ({ from, to }) => {
      // `indexOf` compares objects by identity. That works because the filter hands on the very
      // objects of `all.items()`; mapping them to new ones would give -1.
      const [moved, other] = [from, to].map((place) => this.all.items().indexOf(this.relevant.items()[place]!)) as [number, number];
      this.all.move({ from: moved, to: other });
    },
  };
  /**
   * One id gives "1 asset", three give "3 assets". Without a name for the industry,
   * `filter(Boolean)` drops that part and its dot.
   */
  protected readonly line = ({ ids, industry }: Stored) =>
    [`${ids.length} ${ids.length === 1 ? 'asset' : 'assets'}`, industryName(industry)].filter(Boolean).join(' · ');

  protected open(id: string) {
    return this.router.navigate(['/controls/import-packages', id]);
  }
}
