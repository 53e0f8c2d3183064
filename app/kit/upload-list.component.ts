import { Component, inject, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TuvoService } from '../core/tuvo.service';

/** Puts a list of settings into the library, from which other apps can install it. Who has no library sees nothing of it. */
@Component({
  selector: 'app-upload-list',
  imports: [IonButton, IonIcon],
  template: `
    @if (connector.activeAgentId()) {
      <ion-button fill="clear" color="medium" size="small" (click)="upload()">
        <ion-icon slot="start" name="cloud-upload-outline" aria-hidden="true" />Add to the library
      </ion-button>
    }
  `,
})
export class UploadListComponent {
  protected readonly connector = inject(TuvoService);
  /** What the library calls this kind of list. */
  readonly type = input.required<string>();
  /** The record that holds it, and in which field. */
  readonly path = input.required<string>();
  readonly field = input.required<string>();
  readonly list = input.required<readonly unknown[] | null>();

  protected upload() {
    return this.connector.uploadAsset(this.type(), this.path(), 'update', this.field(), this.list() ?? [], null);
  }
}
