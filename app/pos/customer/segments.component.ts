import { Component, inject, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import type { SegmentRecord } from '#domain/segments';
import { ListRowComponent } from '../../kit/list-row.component';
import { Counter } from '../sale';
import { PartComponent } from '../part.component';

/** Which segments the customer joins or leaves with the sale. */
@Component({
  selector: 'app-customer-segments',
  imports: [IonButton, IonIcon, ListRowComponent, PartComponent],
  template: `
    <app-counter-part
      heading="Manage Segments"
      icon="people"
      [done]="counter.addUserGrouping()"
      [(open)]="showUserGroups"
      (remove)="counter.addUserGrouping.set(false)"
    >
      <div class="list">
        @for (segment of counter.userGroups(); track segment.id) {
          <app-list-row
            opens
            class="capitalize"
            [detail]="false"
            [heading]="segment.name || 'unnamed'"
            (press)="counter.toggleGroup(segment)"
          >
            @if (signOf(segment); as sign) {
              <ion-icon slot="end" [name]="sign.icon" [color]="sign.color" [attr.aria-label]="sign.label" />
            }
          </app-list-row>
        } @empty {
          <p class="muted">No groups setup</p>
        }
      </div>
      @if (counter.userGroups().length && !counter.addUserGrouping()) {
        <ion-button expand="block" fill="outline" (click)="save()"><ion-icon slot="start" name="save" aria-hidden="true" />Save</ion-button>
      }
    </app-counter-part>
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
  protected readonly counter = inject(Counter);
  protected readonly showUserGroups = signal(false);

  protected readonly signOf = (segment: SegmentRecord) => {
    const mark = this.counter.markOf(segment);
    if (mark === 'activate') return { icon: 'checkmark-circle', color: 'success', label: 'joins' };
    if (mark === 'deactivate') return { icon: 'close-circle', color: 'danger', label: 'leaves' };
    return this.counter.isMember(segment) ? { icon: 'person', color: 'medium', label: 'member' } : null;
  };

  protected save() {
    this.counter.addUserGrouping.set(true);
    this.showUserGroups.set(false);
  }
}
