/*
 * Lets staff mark segments that the customer is to join or leave. The marks are kept by the sale,
 * and a press on a row only toggles one. Saving sets `addUserGrouping`, and `writeDown()` in
 * `CustomerStepsService` later turns the marks into one batch that adds and deletes the membership
 * records.
 */
import { Component, inject, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import type { SegmentRecord } from '#domain/segments';
import { ListRowComponent } from '../../kit/list-row.component';
import { PosTransaction } from '../sale';
import { PartComponent } from '../part.component';

/** Which segments the customer joins or leaves with the sale. */
@Component({
  selector: 'app-customer-segments',
  imports: [IonButton, IonIcon, ListRowComponent, PartComponent],
  template: `
    <app-pos-part
      heading="Manage segments"
      icon="people"
      [done]="pos.addUserGrouping()"
      [(open)]="showUserGroups"
      (remove)="pos.addUserGrouping.set(false)"
    >
      <div class="list">
        @for (segment of pos.userGroups(); track segment.id) {
          <app-list-row opens class="capitalize" [detail]="false" [heading]="segment.name || 'unnamed'" (press)="pos.toggleGroup(segment)">
            @if (signOf(segment); as sign) {
              <ion-icon slot="end" [name]="sign.icon" [color]="sign.color" [attr.aria-label]="sign.label" />
            }
          </app-list-row>
        } @empty {
          <p class="muted">No groups set up</p>
        }
      </div>
      @if (pos.userGroups().length && !pos.addUserGrouping()) {
        <ion-button expand="block" fill="outline" (click)="save()"><ion-icon slot="start" name="save" aria-hidden="true" />Save</ion-button>
      }
    </app-pos-part>
  `,
  styles: `
    :host {
      display: block;
    }
    p,
    ion-button {
      margin: var(--space-12) var(--space-16) 0;
    }
  `,
})
export class CustomerSegmentsComponent {
  protected readonly pos = inject(PosTransaction);
  protected readonly showUserGroups = signal(false);

  /**
   * A mark outranks what is true now: a member who is marked to leave shows 'Leaves' and not
   * 'Member'. Who is neither marked nor a member gets null, and the row has no icon.
   */
  protected readonly signOf = (segment: SegmentRecord) => {
    const mark = this.pos.markOf(segment);
    if (mark === 'activate') return { icon: 'checkmark-circle', color: 'success', label: 'Joins' };
    if (mark === 'deactivate') return { icon: 'close-circle', color: 'danger', label: 'Leaves' };
    return this.pos.isMember(segment) ? { icon: 'person', color: 'medium', label: 'Member' } : null;
  };

  protected save() {
    // Without this flag `writeDown()` skips the segments, whatever is marked. Nothing is written
    // to the database here.
    this.pos.addUserGrouping.set(true);
    this.showUserGroups.set(false);
  }
}
