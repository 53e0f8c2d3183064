import { Component, computed, inject } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { ActivatedRoute, Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { type AutoprocessorRecord, autoprocessorsPath, triggers } from '#domain/automations';
import { byIndex } from '#domain/collections';
import { live } from '../core/live';
import { MergeAssetService } from '../core/merge-asset.service';
import { CollectionRowsComponent } from '../kit/collections/collection-rows.component';
import type { RowAction, Stored } from '../kit/collections/row-actions';
import { EmptyComponent } from '../kit/empty.component';
import { ReorderActionsComponent } from '../kit/reorder-actions.component';
import { reordering } from '../kit/reordering';
import { StaffPageComponent } from '../kit/staff-page.component';
import { DATABASE } from '../platform/hosts';
import { automationHelp, automationsRoute } from './help';

/** What happens by itself for members. With a marker in the address, only the rules that one feature keeps. */
@Component({
  selector: 'autoprocess-manager',
  imports: [CollectionRowsComponent, EmptyComponent, IonButton, IonIcon, ReorderActionsComponent, StaffPageComponent],
  template: `
    <app-staff-page heading="Automations" backTo="/controls" [help]="help">
      <ng-container ngProjectAs="[actions]">
        @if (order.items().length) {
          <app-reorder-actions [reordering]="order" />
        }
        <ion-button fill="clear" aria-label="Add" (click)="open('add')">
          <ion-icon slot="icon-only" name="add-circle" aria-hidden="true" />
        </ion-button>
      </ng-container>
      @if (order.items().length) {
        <app-collection-rows
          what="automation"
          nameField="name"
          [order]="order"
          [line]="line"
          [rowActions]="actions"
          (opened)="open($event.id)"
        />
      } @else {
        <app-empty [of]="autoprocessors" icon="funnel-outline" heading="None" button="Add" (press)="open('add')" />
      }
    </app-staff-page>
  `,
})
export class AutoprocessManager {
  private readonly database = inject(DATABASE);
  private readonly merging = inject(MergeAssetService);
  private readonly route = inject(ActivatedRoute);
  private readonly router = inject(Router);
  protected readonly help = automationHelp;

  private readonly query = toSignal(this.route.queryParamMap, { initialValue: this.route.snapshot.queryParamMap });
  private readonly marker = computed(() => this.query().get('marker'));
  protected readonly autoprocessors = live(() => {
    const all = this.database.collection<Stored>(autoprocessorsPath);
    return this.marker() ? all.where('marker', '==', this.marker()) : all;
  }, []);
  protected readonly order = reordering(
    autoprocessorsPath,
    computed(() => this.autoprocessors().toSorted(byIndex)),
  );

  protected readonly line = ({ triggerTypes, processTemplates }: Partial<AutoprocessorRecord>) => {
    const starts = triggers.filter(({ value }) => triggerTypes?.includes(value)).map(({ label }) => label);
    const steps = processTemplates?.length ?? 0;
    return `${starts.join(', ') || 'no trigger'} · ${steps} step${steps === 1 ? '' : 's'}`;
  };
  protected readonly actions: readonly RowAction[] = [
    {
      label: 'Duplicate',
      icon: 'copy',
      at: 'beside',
      run: (rule) => this.merging.duplicateItem(rule, `${autoprocessorsPath}/`, autoprocessorsPath, 'name'),
    },
    {
      label: 'Merge',
      icon: 'git-merge',
      at: 'end',
      run: (rule) => this.merging.mergeItem(rule, this.order.items(), autoprocessorsPath, `${autoprocessorsPath}/`, 'name'),
    },
  ];

  protected open(id: string) {
    return this.router.navigate([automationsRoute, id], { queryParams: { marker: this.marker() } });
  }
}
