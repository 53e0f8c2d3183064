/*
 * Lists the engager records for staff, ordered by name, and leads on to the route where one is
 * added or opened. The template chooses between the rows and an empty state by the length of the
 * live list. The add buttons and the rows all end in the same navigation, which differs only in
 * its last segment.
 */
import { Component, inject } from '@angular/core';
import { Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { type EngagerRecord, engagersPath } from '#domain/engagements';
import { live } from '../../core/live';
import { EmptyComponent } from '../../kit/empty.component';
import { ListRowComponent } from '../../kit/list-row.component';
import { StaffPageComponent } from '../../kit/staff-page.component';
import { DATABASE } from '../../platform/hosts';
import { engagersRoute, listHelp } from './help';

/** The sets of reactions that rooms choose from. */
@Component({
  selector: 'app-engagers-manager',
  imports: [EmptyComponent, IonButton, IonIcon, ListRowComponent, StaffPageComponent],
  template: `
    <app-staff-page heading="Engagers" backTo="/controls/tools" [help]="help">
      <ion-button actions fill="clear" aria-label="Add" (click)="open('add')">
        <ion-icon slot="icon-only" name="add-circle" aria-hidden="true" />
      </ion-button>
      @if (engagers().length) {
        <div class="list">
          @for (engager of engagers(); track engager.id) {
            <app-list-row opens [heading]="engager.name || 'Unnamed'" [line]="emojisOf(engager)" (press)="open(engager.id!)" />
          }
        </div>
      } @else {
        <app-empty
          icon="happy-outline"
          line="Reactions that members can give to messages and posts."
          button="Add"
          [of]="engagers"
          (press)="open('add')"
        />
      }
    </app-staff-page>
  `,
})
export class EngagersManagerPage {
  private readonly database = inject(DATABASE);
  private readonly router = inject(Router);
  protected readonly help = listHelp;

  protected readonly engagers = live(() => this.database.collection<EngagerRecord>(engagersPath).orderBy('name'), []);
  /**
   * A record with two reactions gives both emojis with a space between, and an empty list gives an
   * empty line. The reactions array has to exist on the record.
   */
  protected readonly emojisOf = ({ reactions }: EngagerRecord) => reactions.map(({ emoji }) => emoji).join(' ');

  /**
   * The word "add" takes the place of an id: Add leads to /engager/manager/add, a row with id
   * "abc" to /engager/manager/abc.
   */
  protected open(id: string) {
    return this.router.navigate([engagersRoute, id]);
  }
}
