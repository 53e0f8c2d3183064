/*
 * Turns its inputs into one item to show, from which the kind and then the element on screen
 * follow: an image, a player, or a card that opens the file in the browser. A second view gives
 * the bare address to copy. The switch between the two views appears only for a library record, so
 * a preview of a plain address stays on the first.
 */
import { Component, computed, inject, input, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonListHeader } from '@ionic/angular/ion-list-header';
import { IonSegment } from '@ionic/angular/ion-segment';
import { IonSegmentButton } from '@ionic/angular/ion-segment-button';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { type MediaRecord, documentName, mediaKind } from '#domain/media';
import { asTitle } from '#domain/users';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { openInBrowser } from '../../platform/phone/browser';
import { Overlays } from '../../platform/overlays/overlays.service';
import { ModalHeaderComponent } from '../modal-header.component';

/** Shows one picture, film or sound: a record of the library, or whatever lies at an address. */
@Component({
  selector: 'app-media-preview',
  imports: [
    IonButton,
    IonCard,
    IonContent,
    IonIcon,
    IonItem,
    IonLabel,
    IonListHeader,
    IonSegment,
    IonSegmentButton,
    IonToolbar,
    ModalHeaderComponent,
  ],
  template: `
    <app-modal-header [heading]="asTitle(kind())">
      @if (media()) {
        <ion-toolbar>
          <ion-segment [value]="mode()" (ionChange)="mode.set($any($event.detail.value))">
            <ion-segment-button value="preview" aria-label="Preview"
              ><ion-icon name="information-circle" aria-hidden="true"
            /></ion-segment-button>
            <ion-segment-button value="url" aria-label="Address"><ion-icon name="code" aria-hidden="true" /></ion-segment-button>
          </ion-segment>
        </ion-toolbar>
      }
    </app-modal-header>
    <ion-content class="ion-padding">
      @if (mode() === 'url') {
        <p>{{ shown().url }}</p>
        <ion-button fill="outline" (click)="copy()"><ion-icon slot="start" name="copy" aria-hidden="true" />Copy</ion-button>
      } @else {
        @switch (kind()) {
          @case ('image') {
            <img [src]="shown().url" [alt]="media()?.title ?? ''" />
          }
          <!-- The type says "film" for every file that plays: browsers look into it, and some refuse the true name -->
          @case ('video') {
            <video controls preload="auto"><source [src]="shown().url" type="video/mp4" /></video>
          }
          @case ('audio') {
            <audio controls preload="auto"><source [src]="shown().url" type="video/mp4" /></audio>
          }
          @case ('file') {
            <ion-card>
              <ion-list-header>File</ion-list-header>
              <ion-item lines="none">
                <ion-icon slot="start" name="document-outline" aria-hidden="true" />
                <ion-label>{{ media() ? name(media()!) : '' }}</ion-label>
              </ion-item>
              <ion-item button lines="none" (click)="open()"><ion-label color="primary">Open</ion-label></ion-item>
            </ion-card>
          }
        }
      }
    </ion-content>
  `,
  styles: `
    img,
    video,
    audio {
      display: block;
      max-width: 100%;
      margin: 0 auto;
      border-radius: 8px;
    }
    video,
    audio {
      width: 100%;
    }
    p {
      overflow-wrap: anywhere;
      user-select: text;
    }
  `,
})
export class MediaPreviewModal {
  private readonly feedback = inject(UiFeedbackService);
  protected readonly overlays = inject(Overlays);

  /**
   * Wins over url and type, which count only while this is null.
   */
  readonly media = input<Pick<MediaRecord, 'title' | 'fileExtension' | 'type' | 'url'> | null>(null);
  readonly url = input('');
  readonly type = input('');

  /**
   * Gives both sources the same shape. With media null, url '/a.mp3' and type 'audio' it is { url:
   * '/a.mp3', type: 'audio' }. That has no title or fileExtension, so the template asks media
   * itself for the title and the file name.
   */
  protected readonly shown = computed(() => this.media() ?? { url: this.url(), type: this.type() });
  /**
   * Follows shown, so a changed input also changes the heading and the element. The switch in the
   * template has no default: a further kind needs a case of its own there, or nothing appears.
   */
  protected readonly kind = computed(() => mediaKind(this.shown()));
  /**
   * This and asTitle are imported functions put on the class, as the template can't reach module
   * scope.
   */
  protected readonly name = documentName;
  protected readonly asTitle = asTitle;
  /**
   * Reads the address at the press, so it opens what is shown then.
   */
  protected readonly open = () => openInBrowser(this.shown().url);
  /**
   * The segment buttons carry the same two values; the template casts what they send without a
   * check, so both places have to agree.
   */
  protected readonly mode = signal<'preview' | 'url'>('preview');

  protected async copy() {
    // The toast depends on the answer from copied, and without a truthy one nothing is announced.
    if (await this.feedback.copied(this.shown().url)) await this.feedback.presentToast('Copied', 1000);
  }
}
