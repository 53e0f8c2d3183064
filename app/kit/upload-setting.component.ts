import { Component, inject, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import type { AssetName } from '#domain/library/asset-types';
import { AssetLibrary } from '../core/asset-library.service';

/** A button that adds a stored setting to the library. Hidden for apps without a library. */
@Component({
  selector: 'app-upload-setting',
  imports: [IonButton, IonIcon],
  template: `
    @if (library.path('assets')) {
      <ion-button fill="clear" color="medium" size="small" (click)="library.uploadSetting(type())">
        <ion-icon slot="start" name="cloud-upload-outline" aria-hidden="true" />{{ label() }}
      </ion-button>
    }
  `,
})
export class UploadSettingComponent {
  protected readonly library = inject(AssetLibrary);
  /** What the library calls this kind of setting. */
  readonly type = input.required<AssetName>();
  readonly label = input('Add to the library');
}
