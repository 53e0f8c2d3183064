/*
 * Shows the media library one kind at a time, optionally narrowed to one folder, and lets staff
 * upload, edit and delete items. The chosen kind and folder are signals from which the visible
 * list is computed, and new uploads take the chosen folder as their group. A single upload goes
 * from file choice through cropping (pictures), a check and a details form to the library. The
 * folder panel offers a second way in, which sends several files without forms. Edits and
 * deletions are written straight to the record's document in the database.
 */
import { Component, computed, inject, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonProgressBar } from '@ionic/angular/ion-progress-bar';
import { IonSegment } from '@ionic/angular/ion-segment';
import { IonSegmentButton } from '@ionic/angular/ion-segment-button';
import { assetType } from '#domain/library/asset-types';
import { type MediaRecord, mediaKind } from '#domain/media';
import { AssetLibrary } from '../core/asset-library.service';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { EmptyComponent } from '../kit/empty.component';
import { ListRowComponent } from '../kit/list-row.component';
import { ImageCropperPage } from '../kit/media/image-cropper.modal';
import { MediaUploadService } from '../kit/media/media-upload.service';
import { MediaService } from '../kit/media/media.service';
import { StaffPageComponent } from '../kit/staff-page.component';
import { chooseFile, chooseFiles, nameOfFile } from '../platform/files/device-files';
import { DATABASE } from '../platform/hosts';
import { Overlays } from '../platform/overlays/overlays.service';
import { isNative } from '../platform/phone/device';
import { MediaCrud, type MediaDraft } from './media-crud.modal';

const kinds = [
  { value: 'image', icon: 'image', label: 'Pictures' },
  { value: 'video', icon: 'videocam', label: 'Films' },
  { value: 'audio', icon: 'mic', label: 'Sounds' },
  { value: 'file', icon: 'document', label: 'Documents' },
];

/** The pictures, films, sounds and documents that the business uses throughout its app. */
@Component({
  selector: 'media-manager',
  imports: [
    EmptyComponent,
    IonButton,
    IonIcon,
    IonItem,
    IonLabel,
    IonList,
    IonProgressBar,
    IonSegment,
    IonSegmentButton,
    ListRowComponent,
    StaffPageComponent,
  ],
  template: `
    <app-staff-page heading="Media" backTo="/controls/theme" [help]="{ paragraphs: [], lessons: 'theme' }">
      <ng-container actions>
        <ion-button aria-label="Folders" [attr.aria-expanded]="showFolders()" (click)="showFolders.set(!showFolders())">
          <ion-icon slot="icon-only" [name]="showFolders() ? 'close' : 'folder'" aria-hidden="true" />
        </ion-button>
        <ion-button aria-label="Add" (click)="uploadMedia()"><ion-icon slot="icon-only" name="add-circle" aria-hidden="true" /></ion-button>
      </ng-container>
      <ion-segment aria-label="Kind" [value]="mediaType()" (ionChange)="mediaType.set('' + $event.detail.value)">
        @for (kind of kinds; track kind.value) {
          <ion-segment-button [value]="kind.value" [attr.aria-label]="kind.label"
            ><ion-icon [name]="kind.icon" aria-hidden="true"
          /></ion-segment-button>
        }
      </ion-segment>
      @if (showFolders()) {
        <h2 class="section">Folders</h2>
        <ion-list>
          @for (folder of shownFolders(); track folder) {
            <ion-item button [detail]="false" (click)="filter(folder)">
              <ion-icon slot="start" name="folder-outline" aria-hidden="true" />
              <ion-label class="capitalize">{{ folder }}</ion-label>
              <ion-icon slot="end" [name]="filterFolder() ? 'close' : 'filter'" aria-hidden="true" />
            </ion-item>
          }
          @if (!native) {
            <ion-item button [detail]="false" (click)="newFolderSelectMultiple()">
              <ion-icon slot="start" color="primary" name="add-circle-outline" aria-hidden="true" />
              <ion-label>{{ filterFolder() ? 'Add files to this folder' : 'Add folder' }}</ion-label>
            </ion-item>
          }
        </ion-list>
      }
      @if (uploads.uploadUnderway()) {
        <ion-progress-bar aria-label="Uploading" [value]="uploads.uploadPercentage() / 100" />
      }
      @if (filterFolder()) {
        <h2 class="section capitalize">{{ filterFolder() }}</h2>
      }
      @if (shown(); as records) {
        @if (records.length) {
          <ion-list>
            @for (record of records; track record.id) {
              <app-list-row
                [heading]="record.title"
                [note]="mediaType() === 'file' ? record.fileExtension : null"
                [image]="record.type === 'image' ? record.url : undefined"
                [opens]="true"
                (press)="editMedia(record)"
              />
            }
          </ion-list>
        } @else {
          <app-empty
            icon="images-outline"
            [heading]="'No &quot;' + mediaType() + '&quot; media'"
            line="What you upload appears here, for your pages, products and messages."
            button="Add"
            (press)="uploadMedia()"
          />
        }
      } @else {
        <app-empty loading />
      }
    </app-staff-page>
  `,
})
export class MediaManager {
  private readonly assets = inject(AssetLibrary);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly library = inject(MediaService);
  private readonly overlays = inject(Overlays);
  protected readonly uploads = inject(MediaUploadService);
  protected readonly kinds = kinds;
  protected readonly native = isNative();

  protected readonly mediaType = signal('image');
  /**
   * Null means that all folders are shown.
   */
  protected readonly filterFolder = signal<string | null>(null);
  protected readonly showFolders = signal(false);
  /**
   * With a folder chosen, the list shrinks to that one row, which then serves as the button that
   * clears the choice.
   */
  protected readonly shownFolders = computed(() => {
    const folder = this.filterFolder();
    return folder ? [folder] : this.library.folders();
  });
  /**
   * Stays undefined until the library has its media, and the template relies on this: undefined
   * shows the loading state, while an empty array, being truthy, reaches the message that there is
   * nothing of this kind.
   */
  protected readonly shown = computed(() => {
    const folder = this.filterFolder();
    return this.library.media()?.filter((record) => mediaKind(record) === this.mediaType() && (!folder || record.group === folder));
  });

  protected filter(folder: string) {
    // Works as a toggle. With nothing chosen, a press on a folder selects it; with one chosen, a
    // press clears it whatever name is passed, which fits because shownFolders() then offers just
    // the chosen one.
    this.filterFolder.update((chosen) => (chosen ? null : folder));
    this.showFolders.set(false);
  }

  protected async uploadMedia() {
    // Read once, so that the whole upload keeps the kind it began with, even if the segment
    // changes while a dialog is open.
    const type = this.mediaType();
    // On a phone, sounds and documents are refused before a file is asked for; pictures and films
    // go on.
    if (this.native && (type === 'audio' || type === 'file')) {
      const kind = type === 'audio' ? 'Audio' : 'File';
      const message = `This operation is not supported on this device. ${kind} uploads can only be completed on your web app.`;
      return this.feedback.presentAlert('Not allowed', null, message);
    }
    try {
      const chosen = await chooseFile(type === 'file' ? '' : `${type}/*`);
      const file = chosen && type === 'image' ? await this.cut(chosen) : chosen;
      // Three ways to stop without a message from here: no file chosen, the cropper closed without
      // a result, or the check not passed. The check gets the cropped picture, since that is what
      // will be uploaded.
      if (!chosen || !file || !(await this.uploads.checkFile(file))) return;
      // The title comes from the file as chosen, not from the cropped one, whose name is up to the
      // cropper.
      const item: MediaDraft = { type, title: nameOfFile(chosen), group: this.filterFolder(), fileExtension: null, url: '' };
      const { data: described, role } = await this.overlays.openModal<MediaCrud, MediaDraft>(MediaCrud, { mode: 'add', item });
      // Nothing is uploaded until the form closes with the role select and its data. The upload
      // uses what the form returned, so changes to title or folder made there count.
      if (role === 'select' && described) await this.overlays.busy(() => this.library.upload(file, described));
    } catch (error) {
      // Catches failures of every awaited step above, from the choice of the file to the upload.
      await this.uploads.tellFailure(error);
    }
  }

  private async cut(image: File): Promise<File | null> {
    const { data } = await this.overlays.openModal<ImageCropperPage, File>(ImageCropperPage, { image });
    // A cropper closed without a picture gives undefined, turned into null here to match what the
    // caller tests for.
    return data ?? null;
  }

  protected async newFolderSelectMultiple() {
    // The files come before the folder question. Browsers tie the opening of a file picker to a
    // recent press by the user, and a dialog in between could use that up.
    const files = await chooseFiles();
    if (!files.length) return;
    // A folder already chosen is used without asking, so the same button adds to it.
    const folder = this.filterFolder() ?? (await this.askForFolder());
    // Compared with null, not tested for falsiness: null means the question was cancelled, while
    // an empty name was confirmed with Ok and lets the upload proceed.
    if (folder === null) return;
    this.showFolders.set(false);
    // Shows the target folder while the files arrive. An empty name becomes null, so the filter is
    // then off.
    this.filterFolder.set(folder || null);
    let failed = 0;
    for (const file of files) {
      // The defaults cover names without a dot: README gives the title README and a null
      // extension.
      const [title = '', fileExtension = null] = file.name.split('.');
      // The part before the slash is the type, so image/png gives image. Browsers leave file.type
      // empty when they don't know the type, and the result is then empty too.
      const type = file.type.split('/')[0] ?? '';
      // Files go up one after the other, and each failure is caught on its own, so that one bad
      // file doesn't stop the rest. Two failures among five end in "2 of 5 files failed to
      // upload."
      await this.library.upload(file, { type, title, fileExtension, group: folder }).catch((error: unknown) => {
        console.error(error);
        failed++;
      });
    }
    if (failed) await this.feedback.presentToast(`${failed} of ${files.length} files failed to upload.`, 3000);
  }

  private async askForFolder(): Promise<string | null> {
    const { data, role } = await this.overlays.ask({
      header: 'Add folder',
      inputs: [{ name: 'name', placeholder: 'name' }],
      buttons: [
        { text: 'Cancel', role: 'cancel' },
        { text: 'OK', role: 'ok' },
      ],
    });
    // Keeps a cancelled question (null) apart from Ok without a name (an empty string); the caller
    // depends on the difference.
    return role === 'ok' ? (data?.values['name'] ?? '') : null;
  }

  protected async editMedia(record: MediaRecord) {
    const { data, role } = await this.overlays.openModal<MediaCrud, MediaDraft>(MediaCrud, { mode: 'edit', item: record });
    const stored = this.database.doc(`media/${record.id}`);
    if (role === 'edit' && data) {
      // Just these three fields are written, so whatever else the form returns doesn't reach the
      // document.
      const { title, group, url } = data;
      // The toast depends on the result of saved(), so it appears only when that is truthy.
      if (await this.feedback.saved(stored.update({ title, group, url }))) await this.feedback.presentToast('Edited media item', 1000);
    } else if (role === 'delete') {
      // Unlike an edit, a deletion needs no data from the form, so the role alone decides.
      if (await this.feedback.saved(stored.delete())) await this.feedback.presentToast('Deleted media item', 1000);
    } else if (role === 'upload') return this.assets.uploadAsset(assetType('media'), record);
    else return;
    // Reached after an edit or a deletion, whether or not it was saved. An edit may have moved the
    // item to another group, and clearing the filter keeps it in view. The upload role and a plain
    // close return earlier and leave the filter alone.
    this.filterFolder.set(null);
  }
}
