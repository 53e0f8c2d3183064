/*
 * Lists the business's locations for staff and lets each person choose where they work, switch a
 * location's staff notifications on or off, and open the editor. The list comes from
 * LocationService, while the active location and the person's groups are read from AuthService
 * whenever the template is drawn. A click therefore changes no state in this class: it goes to a
 * service, the database or the router, and the row shows the new state once those sources report
 * it.
 */
import { Component, inject } from '@angular/core';
import { Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { newsGroup, newsMembership } from '#domain/location-news';
import { type LocationRecord, locationsPath } from '#domain/locations';
import { AuthService } from '../../core/auth.service';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { EmptyComponent } from '../../kit/empty.component';
import type { Help } from '../../kit/editor-help.modal';
import { StaffPageComponent } from '../../kit/staff-page.component';
import { DATABASE } from '../../platform/hosts';
import { LocationService } from '../../core/location.service';

/**
 * Kept outside the class because it is fixed text; the field of the same name hands it to the
 * template.
 */
const help: Help = {
  heading: 'Locations collection',
  paragraphs: [
    'Welcome to the locations collection.',
    'The Locations collection allows you to add your business locations to your app and add additional locations if you have ' +
      'multiple that you need to manage separately and offer different products and services.',
    'To add a location, press the :add-circle: button. This will take you to the location editor where you can set up your location ' +
      'and add the location information.',
    'Previously added locations will also be listed on this page. Click on the location to view details or make changes.',
    'If you have questions, please watch the extensive video lessons on the locations editor below.',
  ],
  lessons: 'locations',
};

/** The business's locations, and what each of them means to the person who works there. */
@Component({
  selector: 'app-details-location-set',
  imports: [EmptyComponent, IonButton, IonIcon, IonItem, IonLabel, StaffPageComponent],
  template: `
    <app-staff-page heading="Locations" backTo="/controls" [changes]="path" [help]="help" helpId="location-collections-helper-modal">
      <ion-button actions fill="clear" aria-label="Add" (click)="onAdd()">
        <ion-icon slot="icon-only" name="add-circle" aria-hidden="true" />
      </ion-button>
      @if (service.locations().length) {
        <ul class="list">
          @for (location of service.locations(); track location.id) {
            @let active = isActiveLocation(location.id);
            @let notified = checkIfInGroup(newsGroup(location.id));
            <li class="row">
              @if (service.locations().length > 1) {
                <ion-button
                  fill="clear"
                  [color]="active ? 'primary' : 'medium'"
                  [attr.aria-label]="'Work at ' + location.name"
                  [attr.aria-pressed]="active"
                  (click)="setActiveLocation(location.id)"
                >
                  <ion-icon slot="icon-only" [name]="active ? 'checkmark-circle' : 'radio-button-off'" aria-hidden="true" />
                </ion-button>
              }
              <ion-button
                fill="clear"
                [color]="notified ? 'primary' : 'medium'"
                [attr.aria-label]="'Notifications of ' + location.name"
                [attr.aria-pressed]="notified"
                (click)="toggleStaffNotification(location.id)"
              >
                <ion-icon slot="icon-only" [name]="notified ? 'notifications' : 'notifications-off'" aria-hidden="true" />
              </ion-button>
              <ion-item button detail (click)="loadLocationToEdit(location)">
                <ion-label>
                  <h2>{{ location.name }}</h2>
                  <p>{{ location.currency.toLowerCase() }} -- {{ location.openingHoursTz }}</p>
                </ion-label>
              </ion-item>
            </li>
          }
        </ul>
      } @else {
        <app-empty
          [of]="service"
          icon="location-outline"
          heading="No locations yet"
          line="Add the place where you work, and your members will find you."
          button="Add"
          (press)="onAdd()"
        />
      }
    </app-staff-page>
  `,
  styles: `
    .row {
      display: flex;
      align-items: center;
      padding-inline-start: var(--space-8);
    }
    .row ion-button {
      --padding-start: var(--space-8);
      --padding-end: var(--space-8);
    }
    ion-item {
      flex: 1;
      min-width: 0;
      --padding-start: var(--space-8);
    }
  `,
})
export class LocationsManagerPage {
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly router = inject(Router);
  protected readonly service = inject(LocationService);
  /**
   * A template reaches only members of its class, so the constant and the imported function and
   * path below are repeated as fields.
   */
  protected readonly help = help;
  protected readonly newsGroup = newsGroup;
  protected readonly path = locationsPath;

  /**
   * Compares with the location this session works at, so at most one id in the list matches. The
   * template draws the button for it only when there is more than one location to choose from.
   */
  protected isActiveLocation = (id: string) => this.auth.getCurrentActiveLocationLid() === id;
  /**
   * Expects the id of a group, not of a location. The template gets it from newsGroup and the
   * switch below from newsMembership, and both have to yield the same id for one location, or the
   * bell would show something other than what a click changes.
   */
  protected checkIfInGroup = (id: string) => this.auth.mygroups().includes(id);

  /**
   * Opens the editor with the word "add" where a stored location has its id. The button in the
   * header and the one on the empty page both come here.
   */
  protected onAdd() {
    return this.router.navigateByUrl('/location/manager/add');
  }

  /**
   * Only the id travels in the address, so the editor has to find the record itself.
   */
  protected loadLocationToEdit({ id }: LocationRecord) {
    return this.router.navigateByUrl(`/location/manager/${id}`);
  }

  /** On this device. Others, as a till, stay where they are. */
  protected async setActiveLocation(id: string) {
    // The choice goes through the service and is not written here; the marked row changes when
    // AuthService reports the new active location.
    this.service.workAt(id);
    await this.feedback.presentToast('Changed your active location', 1000);
  }

  /** Who holds the location's membership hears from it. */
  protected async toggleStaffNotification(locationId: string) {
    // The id of the membership is both the name of the document below and the group that is looked
    // up in the person's groups, so switching on twice addresses one document instead of adding a
    // second.
    const its = newsMembership(locationId);
    const membership = this.database.doc(`users/${this.auth.uid()}/groups/${its.id}`);
    // Decided before the write and kept, because the groups may already have changed when the
    // message is put together. Someone who is in the group gets false here, then a delete, then a
    // message ending in "off".
    const on = !this.checkIfInGroup(its.id);
    // Starts the write and holds its promise; nothing has been confirmed at this point.
    const write = on ? membership.set(its) : membership.delete();
    // The message appears only if saved answers true, so a write that didn't succeed is not
    // announced as a change.
    if (await this.feedback.saved(write)) await this.feedback.presentToast(`Location staff notifications ${on ? 'on' : 'off'}`, 1000);
  }
}
