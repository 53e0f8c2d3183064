/*
 * Lists the signed-in member's own pictures and closes the modal with the address of the one that
 * is tapped. `MemberMediaService` is on both ends: its `media` feeds the list, and its `choose()`
 * opens this modal and waits for the answer. On phones the header has a button that runs
 * `addMedia()` there. That stores a new picture but leaves this modal open, so the member still
 * has to tap one.
 */
import { Component, inject, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonList } from '@ionic/angular/ion-list';
import { Overlays } from '../../platform/overlays/overlays.service';
import { isNative } from '../../platform/phone/device';
import { EmptyComponent } from '../empty.component';
import { ListRowComponent } from '../list-row.component';
import { ModalHeaderComponent } from '../modal-header.component';
import { MemberMediaService } from './member-media.service';

/** A member takes a picture out of their own library. Closes with `{ url }` under the role "add". */
@Component({
  selector: 'media-selector',
  imports: [EmptyComponent, IonButton, IonContent, IonIcon, IonList, ListRowComponent, ModalHeaderComponent],
  template: `
    <app-modal-header heading="Select image">
      @if (native) {
        <ion-button end aria-label="Add a picture" (click)="library.addMedia()"
          ><ion-icon slot="icon-only" name="add-circle" aria-hidden="true"
        /></ion-button>
      }
    </app-modal-header>
    <ion-content>
      <div class="page">
        @if (library.media().length) {
          <ion-list>
            @for (record of library.media(); track record.id) {
              <app-list-row [heading]="record.name" [image]="record.url" [opens]="true" (press)="select(record.url)" />
            }
          </ion-list>
        } @else {
          <app-empty icon="warning" heading="No media" [of]="library.media" />
        }
      </div>
    </ion-content>
  `,
})
export class MediaSelector {
  protected readonly overlays = inject(Overlays);
  protected readonly library = inject(MemberMediaService);
  protected readonly native = isNative();
  readonly type = input('image');

  protected select(url: string | null) {
    // `choose()` takes the address only under the role "add" and gives null for any other. A
    // record without an address ends as null there too.
    return this.overlays.closeModal({ url }, 'add');
  }
}
