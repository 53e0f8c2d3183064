/*
 * Two sets of buttons that work on the same draft: one chooses files, the other records. Both show
 * only what the room's config offers, and both lead to media in the draft, which other components
 * then display.
 */
import { Component, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { type MediaKind, mediaKinds } from '../message';
import type { RoomDraft } from './room-draft';

/**
 * Typed as a full record, so a new media kind doesn't compile until it has an icon here.
 */
const icons: Record<MediaKind, string> = { image: 'image', video: 'videocam', audio: 'musical-notes' };

/** Adds to a message what this room allows. */
@Component({
  selector: 'app-media-buttons',
  imports: [IonButton, IonIcon],
  template: `
    @for (kind of kinds; track kind) {
      @if (draft().offered()[kind]) {
        <ion-button fill="clear" color="medium" [attr.aria-label]="'Add ' + kind" (click)="draft().choose(kind)">
          <ion-icon slot="icon-only" [name]="icons[kind]" aria-hidden="true" />
        </ion-button>
      }
    }
  `,
  styles: `
    :host {
      display: flex;
    }
    ion-button {
      margin: 0;
      --padding-start: 10px;
      --padding-end: 10px;
    }
  `,
})
export class MediaButtonsComponent {
  protected readonly kinds = mediaKinds;
  protected readonly icons = icons;

  /**
   * The kinds of mediaKinds double as keys of offered(), so a button appears just where the config
   * allows its kind.
   */
  readonly draft = input.required<RoomDraft>();
}

/** Records a voice message. */
@Component({
  selector: 'app-mic-button',
  imports: [IonButton, IonIcon],
  template: `
    @if (draft().isRecording()) {
      <ion-button fill="outline" color="danger" aria-label="Stop recording" (click)="draft().stopRecording()">
        <ion-icon slot="icon-only" name="stop-circle" aria-hidden="true" />
      </ion-button>
    } @else if (draft().offered().mic && !draft().media().audio) {
      <ion-button fill="clear" color="medium" aria-label="Record a message" (click)="draft().startRecording()">
        <ion-icon slot="icon-only" name="mic" aria-hidden="true" />
      </ion-button>
    }
  `,
  styles: `
    ion-button {
      margin: 0;
      --padding-start: 10px;
      --padding-end: 10px;
    }
  `,
})
export class MicButtonComponent {
  /**
   * While recording there is only the stop button, even if the config changes meanwhile. Otherwise
   * the microphone shows if the room offers it and no audio is attached: a recording takes the
   * same "audio" place as a chosen file and would replace it.
   */
  readonly draft = input.required<RoomDraft>();
}
