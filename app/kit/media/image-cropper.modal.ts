import {
  Component,
  ElementRef,
  afterNextRender,
  afterRenderEffect,
  effect,
  inject,
  input,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonSegment } from '@ionic/angular/ion-segment';
import { IonSegmentButton } from '@ionic/angular/ion-segment-button';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { ImageCropperComponent } from 'ngx-image-cropper';
import { Overlays } from '../../platform/overlays/overlays.service';
import { EmptyComponent } from '../empty.component';
import { ModalHeaderComponent } from '../modal-header.component';
import { hasTransparency, photoQuality } from './transparency';

const free = 0;

const ratios = [
  { label: '1:1', value: 1 },
  { label: '9:16', value: 9 / 16 },
  { label: '16:9', value: 16 / 9 },
  { label: 'Custom', value: free },
];

/** Cuts a picture to size. Closes with the cut, as a JPEG unless parts of the picture are transparent, or with nothing. */
@Component({
  selector: 'app-image-cropper',
  imports: [
    EmptyComponent,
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
    <app-modal-header heading="Crop image">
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
      @if (isUnreadable()) {
        <app-empty icon="image-outline" heading="This picture can’t be read" line="Please try another one." />
      } @else if (isOpen() && format(); as format) {
        <image-cropper
          output="blob"
          [format]="format"
          [imageQuality]="quality"
          [imageFile]="image()"
          [maintainAspectRatio]="aspectRatio() > 0"
          [aspectRatio]="aspectRatio() || 1"
          (startCropImage)="begin()"
          (imageCropped)="keep($event.blob)"
          (loadImageFailed)="isUnreadable.set(true)"
        />
      }
    </ion-content>
  `,
})
export class ImageCropperPage {
  protected readonly overlays = inject(Overlays);
  readonly image = input.required<File>();
  private readonly cropper = viewChild(ImageCropperComponent);
  protected readonly ratios = ratios;
  protected readonly quality = 100 * photoQuality;
  protected readonly aspectRatio = signal(1);
  /** Nothing while it is cut anew, or "Save" would give the cut from before. */
  protected readonly cropped = signal<File | null>(null);
  /** A photo is many times as large as PNG. Null until it is known what the picture is. */
  protected readonly format = signal<'png' | 'jpeg' | null>(null);
  /** As those of some phones are elsewhere. */
  protected readonly isUnreadable = signal(false);
  /** What is measured while the modal still moves is cut in the wrong place. */
  protected readonly isOpen = signal(false);

  constructor() {
    const host: HTMLElement = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    effect(() => {
      const image = this.image();
      void hasTransparency(image).then((has) => this.format.set(has ? 'png' : 'jpeg'));
    });
    afterRenderEffect(() => {
      // With no ratio to keep, the widget leaves the box as it was
      if (this.aspectRatio() !== free) return;
      const cropper = untracked(this.cropper);
      cropper?.resetCropperPosition();
      void cropper?.crop();
    });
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
    this.cropped.set(blob ? new File([blob], `crop.${this.format()}`, { type: blob.type }) : null);
  }
}
