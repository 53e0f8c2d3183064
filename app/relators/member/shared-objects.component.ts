/*
 * Lists the records that were filled in with one form under a shared record, and lets them be put
 * in another order. The record's path and the form's id together make the collection that
 * `submissions` follows. `order` takes both the path and the submissions, and the template shows
 * its items rather than the submissions, so that moves show before they are saved. Rows open only
 * while reordering is off.
 */
import { Component, computed, inject, input } from '@angular/core';
import { Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import type { FormObjectRecord, FormRecord } from '#domain/forms/form';
import { recordText } from '#domain/forms/records';
import { live } from '../../core/live';
import { EmptyComponent } from '../../kit/empty.component';
import { ListRowComponent } from '../../kit/list-row.component';
import { ReorderListComponent } from '../../kit/reorder-list.component';
import { reordering } from '../../kit/reordering';
import { DATABASE } from '../../platform/hosts';
import type { SharedRecord } from './shared-record';

/** What people have attached to a shared record with one form. */
@Component({
  selector: 'app-shared-objects',
  imports: [EmptyComponent, IonButton, IonIcon, ListRowComponent, ReorderListComponent],
  template: `
    @if (order.items().length) {
      <app-reorder-list class="list" what="record" [items]="order.items()" [active]="order.active()" (move)="order.move($event)">
        <ng-template let-object>
          <app-list-row [opens]="!order.active()" [heading]="headingOf(object)" (press)="open(object)" />
        </ng-template>
      </app-reorder-list>
      @if (order.changed()) {
        <ion-button fill="outline" size="small" (click)="order.save()">
          <ion-icon slot="start" name="save" aria-hidden="true" />
          Save
        </ion-button>
      }
    } @else {
      <app-empty [of]="submissions" />
    }
  `,
})
export class SharedObjectsComponent {
  private readonly database = inject(DATABASE);
  private readonly router = inject(Router);

  readonly its = input.required<SharedRecord>();
  readonly form = input.required<FormRecord>();

  /**
   * The objects lie in a collection below the shared record that is named after the form's id, so
   * each form has a list of its own.
   */
  private readonly path = computed(() => `${this.its().path}/${this.form().id}`);
  protected readonly submissions = live(() => this.database.collection<FormObjectRecord>(this.path()).orderBy('index'), []);
  readonly order = reordering(this.path, this.submissions);

  /**
   * An object whose heading is still unanswered goes by the form's name, so no row is blank unless
   * the form has no name either.
   */
  protected readonly headingOf = (object: FormObjectRecord) =>
    recordText(this.form(), object, this.form().object_heading_property) || (this.form().name ?? '');

  /**
   * Gives the address as segments: the kind, the record, the form and then the object, in the
   * order in which the documents are nested.
   */
  protected open({ id }: FormObjectRecord): Promise<boolean> {
    const { rid, riid } = this.its();
    return this.router.navigate(['/relators', rid, riid, this.form().id, id]);
  }
}
