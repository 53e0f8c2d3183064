/*
 * Has the user choose a file, gets it checked and stored, and answers the enclosing question with
 * the URL that storing gives back. The signals of the upload service switch the template between a
 * progress bar and the buttons. The answer holds the URL alone, so the name of the file lives in a
 * signal of this component and is gone when the component is.
 */
import { Component, inject, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonProgressBar } from '@ionic/angular/ion-progress-bar';
import { settingOf } from '#domain/forms/fields';
import { MediaUploadService } from '../../kit/media/media-upload.service';
import { MemberMediaService } from '../../kit/media/member-media.service';
import { chooseFile } from '../../platform/files/device-files';
import { Question, mediaName } from './question';

@Component({
  selector: 'app-file-answer',
  imports: [IonButton, IonIcon, IonProgressBar],
  template: `
    @if (uploads.uploadUnderwayFile()) {
      <ion-progress-bar aria-label="Upload" [value]="uploads.uploadPercentageFile() / 100" />
    } @else {
      @if (question.item().value) {
        <span>{{ selectedFile() }}</span>
        <ion-button fill="clear" color="medium" aria-label="Remove" (click)="question.answer(null)">
          <ion-icon slot="icon-only" name="trash" aria-hidden="true" />
        </ion-button>
      }
      <ion-button fill="outline" (click)="chooseFile()">
        <ion-icon slot="start" name="document" aria-hidden="true" />
        {{ question.item().value ? 'Change' : 'Add file' }}
      </ion-button>
    }
  `,
  styles: `
    :host {
      display: flex;
      align-items: center;
      overflow-wrap: anywhere;
    }
    ion-progress-bar {
      width: 8rem;
    }
  `,
})
export class FileAnswerComponent {
  private readonly library = inject(MemberMediaService);
  protected readonly question = inject(Question);
  protected readonly uploads = inject(MediaUploadService);
  /** The name of the file that was chosen here. An answer from before has none. */
  protected readonly selectedFile = signal('');

  protected async chooseFile() {
    // The bare name is the imported chooser, as the method of the same name is reached through
    // "this". A field without a "type" setting passes an empty string.
    const file = await chooseFile(settingOf(this.question.item(), 'type') ?? '');
    if (!file || !(await this.uploads.checkFile(file))) return;
    const url = await this.library.store(file, { type: 'file', name: mediaName(this.question), uid: this.question.uid() });
    // Without a URL neither the name nor the answer changes, so an earlier file stays attached.
    if (!url) return;
    this.selectedFile.set(file.name);
    this.question.answer(url);
  }
}
