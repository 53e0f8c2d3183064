/*
 * Asks ProfileService whether one of its fields has changed and, if so, offers to save. While a
 * save is under way the button is disabled and shows a spinner, which keeps a second press from
 * starting another.
 */
import { Component, computed, inject, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { type ProfileField, ProfileService } from '../profile.service';

/** Stands beside the fields that it is for, while there is something new in them. It saves every field. */
@Component({
  selector: 'app-save-button',
  imports: [IonButton, IonIcon, IonSpinner],
  template: `
    @if (changed()) {
      <ion-button size="small" [disabled]="profile.saving()" (click)="profile.saveUserDetailChanges()">
        @if (profile.saving()) {
          <ion-spinner aria-label="Saving" />
        } @else {
          <ion-icon slot="start" name="save" aria-hidden="true" />Save
        }
      </ion-button>
    }
  `,
})
export class SaveButtonComponent {
  readonly for = input.required<readonly ProfileField[]>();
  protected readonly profile = inject(ProfileService);
  /**
   * For ['firstName', 'lastName'] a change in either is enough. An empty list never shows the
   * button.
   */
  protected readonly changed = computed(() => this.for().some(this.profile.isChanged));
}
