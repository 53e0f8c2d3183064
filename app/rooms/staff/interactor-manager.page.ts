import { Component, inject } from '@angular/core';
import { Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { live } from '../../core/live';
import { CollectionRowsComponent } from '../../kit/collections/collection-rows.component';
import type { Stored } from '../../kit/collections/row-actions';
import type { Help } from '../../kit/editor-help.modal';
import { EmptyComponent } from '../../kit/empty.component';
import { ReorderActionsComponent } from '../../kit/reorder-actions.component';
import { reordering } from '../../kit/reordering';
import { StaffPageComponent } from '../../kit/staff-page.component';
import { DATABASE } from '../../platform/hosts';

const help: Help = {
  heading: 'Interactor',
  paragraphs: [
    'Welcome to the Interactors. Each of them describes one kind of room in which your members write to each other.',
    'To add one, press the :add-circle: button.',
    'To open one, press its name or the :chevron-forward: beside it.',
    'To put them in another order, press the :ellipsis-vertical: button, move them, and save.',
  ],
  lessons: 'interactor',
};

/** The kinds of rooms in which members meet. */
@Component({
  selector: 'app-interactor-manager',
  imports: [CollectionRowsComponent, EmptyComponent, IonButton, IonIcon, ReorderActionsComponent, StaffPageComponent],
  template: `
    <app-staff-page heading="Interactors" backTo="/controls/tools" [help]="help">
      <ng-container ngProjectAs="[actions]">
        @if (order.items().length > 1) {
          <app-reorder-actions [reordering]="order" />
        }
        <ion-button fill="clear" aria-label="Add" (click)="open('add')">
          <ion-icon slot="icon-only" name="add-circle" aria-hidden="true" />
        </ion-button>
      </ng-container>
      @if (order.items().length) {
        <app-collection-rows
          what="interactor"
          nameField="name"
          unnamed="Unnamed"
          [order]="order"
          [rowActions]="[]"
          (opened)="open($event.id)"
        />
      } @else {
        <app-empty [of]="configs" icon="chatbubbles-outline" heading="None" button="Add" (press)="open('add')" />
      }
    </app-staff-page>
  `,
})
export class InteractorManagerPage {
  private readonly database = inject(DATABASE);
  private readonly router = inject(Router);
  protected readonly help = help;

  protected readonly configs = live(() => this.database.collection<Stored>('interactorConfigs').orderBy('index'), []);
  protected readonly order = reordering('interactorConfigs', this.configs);

  protected open(id: string) {
    return this.router.navigate(['/interactor/manager', id]);
  }
}
