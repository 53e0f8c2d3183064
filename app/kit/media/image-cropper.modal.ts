import { Component, ElementRef, afterNextRender, inject, input, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonSegment } from '@ionic/angular/ion-segment';
import { IonSegmentButton } from '@ionic/angular/ion-segment-button';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { ImageCropperComponent } from 'ngx-image-cropper';
import { Overlays } from '../../platform/overlays/overlays.service';
import { ModalHeaderComponent } from '../modal-header.component';

const ratios = [
  { label: '1:1', value: 1 },
  { label: '9:16', value: 9 / 16 },
  { label: '16:9', value: 16 / 9 },
  { label: 'Custom', value: 0 },
];

/** Cuts a picture to size. Closes with the cut as a PNG file, or with nothing. */
@Component({
  selector: 'app-image-cropper',
  imports: [
    ImageCropperComponent,
    IonButton,
    IonContent,
    IonIcon,
    IonLabel,
    IonSegment,
    IonSegmentButton,
    IonToolbar,
    ModalHeaderComponent,
  ],
  template: `
    <app-modal-header heading="Crop Image">
      <ion-button end aria-label="Save" [disabled]="!cropped()" (click)="overlays.closeModal(cropped())">
        <ion-icon slot="icon-only" name="save" aria-hidden="true" />
      </ion-button>
      <ion-toolbar>
        <ion-segment scrollable [value]="aspectRatio()" (ionChange)="aspectRatio.set(+$event.detail.value!)">
          @for (ratio of ratios; track ratio.label) {
            <ion-segment-button [value]="ratio.value"
              ><ion-label>{{ ratio.label }}</ion-label></ion-segment-button
            >
          }
        </ion-segment>
      </ion-toolbar>
    </app-modal-header>
    <ion-content class="ion-padding">
      @if (isOpen()) {
        <image-cropper
          output="blob"
          format="png"
          [imageFile]="image()"
          [maintainAspectRatio]="aspectRatio() > 0"
          [aspectRatio]="aspectRatio() || 1"
          (startCropImage)="begin()"
          (imageCropped)="keep($event.blob)"
          (loadImageFailed)="cropped.set(null)"
        />
      }
    </ion-content>
  `,
})
export class ImageCropperPage {
  protected readonly overlays = inject(Overlays);
  readonly image = input.required<File>();
  protected readonly ratios = ratios;
  protected readonly aspectRatio = signal(1);
  /** Nothing while it is cut anew, or "Save" would give the cut from before. */
  protected readonly cropped = signal<File | null>(null);
  /** What is measured while the modal still moves is cut in the wrong place. */
  protected readonly isOpen = signal(false);

  constructor() {
    const host: HTMLElement = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    afterNextRender(() => host.closest('ion-modal')?.addEventListener('didPresent', () => this.isOpen.set(true), { once: true }));
  }

  /** Cuts that aren't done yet. */
  private running = 0;

  protected begin() {
    this.running++;
    this.cropped.set(null);
  }

  protected keep(blob: Blob | null | undefined) {
    if (--this.running) return;
    this.cropped.set(blob ? new File([blob], 'crop.png', { type: 'image/png' }) : null);
  }
}
