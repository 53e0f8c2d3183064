/*
 * Lists the stored webhook records of one type and leads to their editor. The type comes in as an
 * input and is used twice: the query selects by it, and the template takes heading, icon and empty
 * text from it. Any value other than 'hook' is presented as endpoints. Adding and opening take the
 * same path to the editor.
 */
import { Component, inject, input } from '@angular/core';
import { Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { type WebhookRecord, webhooksPath } from '#domain/webhooks';
import { live } from '../core/live';
import { EmptyComponent } from '../kit/empty.component';
import { ListRowComponent } from '../kit/list-row.component';
import { StaffPageComponent } from '../kit/staff-page.component';
import { DATABASE } from '../platform/hosts';
import { webhookHelp, webhooksRoute } from './help';

/** The addresses that hear of events, or the entries for data from outside, as the page's address says. */
@Component({
  selector: 'webhooks-manager',
  imports: [EmptyComponent, IonButton, IonIcon, ListRowComponent, StaffPageComponent],
  template: `
    <app-staff-page backTo="/controls/integrations" [heading]="type() === 'hook' ? 'Webhooks' : 'Endpoints'" [changes]="path" [help]="help">
      <ion-button actions fill="clear" aria-label="Add" (click)="add()">
        <ion-icon slot="icon-only" name="add-circle" aria-hidden="true" />
      </ion-button>
      @if (hooks().length) {
        <div class="list">
          @for (hook of hooks(); track hook.id) {
            <app-list-row opens [heading]="hook.name || 'unnamed'" [line]="hook.url" (press)="open(hook.id!)" />
          }
        </div>
      } @else {
        <app-empty
          button="Add"
          [icon]="type() === 'hook' ? 'code' : 'golf'"
          [line]="
            type() === 'hook' ? 'Other systems that are told what happens here.' : 'Addresses at which other systems bring records in.'
          "
          [of]="hooks"
          (press)="add()"
        />
      }
    </app-staff-page>
  `,
})
export class WebhooksManager {
  private readonly database = inject(DATABASE);
  private readonly router = inject(Router);
  protected readonly help = webhookHelp;
  protected readonly path = webhooksPath;

  readonly type = input<string>();
  /**
   * Without a type there is no query at all, instead of one that looks for records whose type is
   * undefined. The empty array stands in until there are records, so the template can ask for its
   * length at once.
   */
  protected readonly hooks = live(
    () => (this.type() ? this.database.collection<WebhookRecord>(webhooksPath).where('type', '==', this.type()) : null),
    [],
  );

  /**
   * The word 'add' takes the place of an id in the address.
   */
  protected add() {
    return this.open('add');
  }

  protected open(id: string) {
    return this.router.navigate([webhooksRoute, id]);
  }
}
