/*
 * Edits the description of one media item in a modal, on a copy of what the opener passed in. The
 * form, the folder list and the image cropper all write to that one record, and closing returns it
 * with a role that tells the opener what to do with it. Typing that hasn't been saved is kept
 * under a key for the item and put back when the same item is opened again. While a picture is
 * being cut, saving is held back.
 */
import { Component, computed, inject, input, linkedSignal, signal } from '@angular/core';
import { form, required } from '@angular/forms/signals';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { type Data, newId } from '#domain/documents';
import { textOf } from '#domain/encoding';
import { type MediaRecord, mediaKind } from '#domain/media';
import { keepTyped } from '../core/keep-typed';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { askBeforeLeaving } from '../core/unsaved';
import type { FieldRow } from '../kit/field-rows';
import { FieldRowsComponent } from '../kit/field-rows.component';
import { ImageCropperPage } from '../kit/media/image-cropper.modal';
import { MediaPreviewModal } from '../kit/media/media-preview.modal';
import { MediaUploadService } from '../kit/media/media-upload.service';
import { MediaService } from '../kit/media/media.service';
import { ModalHeaderComponent } from '../kit/modal-header.component';
import { readDataUrl } from '../platform/files/device-files';
import { Overlays } from '../platform/overlays/overlays.service';

export type MediaDraft = Pick<MediaRecord, 'type' | 'title' | 'group' | 'fileExtension' | 'url'>;

/**
 * The extensions to choose from for each type. A type that isn't a key here, such as an image,
 * gets no extension row.
 */
const extensions: Record<string, string[]> = {
  audio: ['mp3', 'wav', 'flac'],
  file: ['docx', 'xlsx', 'pdf', 'epub', 'psd', 'ai'],
};

/** Describes a new item of the library, or a stored one. Closes with the description; the library does the rest. */
@Component({
  selector: 'media-crud',
  imports: [FieldRowsComponent, IonButton, IonContent, IonIcon, IonItem, IonLabel, IonList, ModalHeaderComponent],
  template: `
    <app-modal-header [heading]="heading()">
      <ng-container end>
        @if (mode() === 'edit') {
          <ion-button color="danger" aria-label="Delete" (click)="delete()">
            <ion-icon slot="icon-only" name="trash" aria-hidden="true" />
          </ion-button>
        }
        <ion-button [attr.aria-label]="mode() === 'add' ? 'Add' : 'Save'" [disabled]="form().invalid() || isCutting()" (click)="save()">
          <ion-icon slot="icon-only" [name]="mode() === 'add' ? 'add-circle' : 'save'" aria-hidden="true" />
        </ion-button>
      </ng-container>
    </app-modal-header>
    <ion-content>
      <div class="page form">
        <app-field-rows [rows]="rows" [form]="form" />
        <ion-list>
          <ion-item button [detail]="false" (click)="presentAlertRadio()">
            <ion-icon slot="start" name="folder-outline" aria-hidden="true" />
            <ion-label>Existing folders</ion-label>
          </ion-item>
          @if (record().url) {
            @if (record().type === 'image') {
              <ion-item button [detail]="false" (click)="cropImage()">
                <ion-icon slot="start" name="crop" aria-hidden="true" /><ion-label>Crop image</ion-label>
              </ion-item>
            }
            <ion-item button [detail]="false" (click)="preview()">
              <ion-icon slot="start" name="eye" aria-hidden="true" /><ion-label>Preview</ion-label>
            </ion-item>
            @if (mode() === 'edit') {
              <ion-item button [detail]="false" (click)="close('upload')">
                <ion-icon slot="start" name="cloud-upload" aria-hidden="true" /><ion-label>Add to the library</ion-label>
              </ion-item>
            }
          }
        </ion-list>
      </div>
    </ion-content>
  `,
})
export class MediaCrud {
  private readonly feedback = inject(UiFeedbackService);
  private readonly library = inject(MediaService);
  private readonly overlays = inject(Overlays);
  private readonly uploads = inject(MediaUploadService);

  readonly mode = input<'add' | 'edit'>('add');
  readonly item = input.required<MediaDraft>();

  /**
   * A copy, so typing never reaches the opener's object. It starts over when another item is
   * passed in.
   */
  protected readonly record = linkedSignal(() => ({ ...this.item() }));
  protected readonly form = form(this.record, (item) => required(item.title, { message: 'Name is missing' }));
  /**
   * Follows the item as it was passed in, not the record, so the heading stays put while someone
   * edits.
   */
  protected readonly heading = computed(
    () => `${this.mode() === 'add' ? 'Add' : 'Edit'} ${mediaKind(this.item()).replace(/^./, (letter) => letter.toUpperCase())}`,
  );
  protected readonly rows: FieldRow<MediaDraft>[] = [
    { label: 'Name', key: 'title', control: 'text', required: true },
    {
      label: 'Extension',
      key: 'fileExtension',
      control: 'choice',
      // A function, because the item is a required input and can't be read yet while the fields of
      // the class are being set up.
      choices: () => (extensions[this.item().type] ?? []).map((value) => ({ value, label: value })),
      // The extension can be chosen only for a new item; a stored one keeps what it has.
      when: ({ type }) => type in extensions && this.mode() === 'add',
    },
    { label: 'Folder', key: 'group', control: 'text' },
  ];

  /**
   * Marks that what was typed has been dealt with, so that nothing is kept any more.
   */
  private isDone = false;
  /**
   * Compares the contents as text, since the record is a different object from the item even
   * before the first edit.
   */
  private readonly changed = () => textOf(this.record()) !== textOf(this.item());
  /**
   * Takes the key, what to keep, and what to do with something kept earlier. The key uses the url,
   * or for an item without one its type and title: audio called Intro gives "media add audio
   * Intro". It reads the item and not the record, so the key doesn't move while the title is
   * typed. Null means that there is nothing to keep.
   */
  private readonly noteTyped = keepTyped<MediaDraft & Data>(
    computed(() => `media ${this.item().url || `add ${this.item().type} ${this.item().title}`}`),
    () => (this.changed() && !this.isDone ? { ...this.record() } : null),
    (kept) => {
      // What has been typed since opening takes precedence over what was kept.
      if (this.changed()) return;
      this.record.set(kept);
      void this.feedback.typedBefore(this.mode() === 'add' ? 'added' : 'saved');
    },
  );

  constructor() {
    // Leaving with changes can end in either of two ways: saving, which may be refused and then
    // answers false, or discarding, which drops the kept typing.
    askBeforeLeaving({ changed: this.changed, save: () => this.save(), discard: () => this.forget() });
  }

  private forget() {
    // Set before noteTyped is called, because the function that supplies what to keep looks at it
    // and then gives null.
    this.isDone = true;
    this.noteTyped();
  }

  protected async save(): Promise<boolean> {
    // A new item closes with "select" and a stored one with "edit". The check is repeated here
    // because saving can also start from the question on leaving, which doesn't pass through the
    // disabled button.
    if (this.form().valid() && !this.isCutting()) return this.close(this.mode() === 'add' ? 'select' : 'edit');
    // Shows the first error of the form. If the form has none, the cutting must be what stopped
    // it, and the fallback text says so.
    await this.feedback.presentToast(this.form().errorSummary()[0]?.message ?? 'The picture isn’t ready yet.', 2000);
    return false;
  }

  protected async delete() {
    const message = `“${this.item().title}” leaves the library, and can’t be brought back there. What shows it keeps it.`;
    // Closes only after a yes. The item itself is removed by the opener, which sees the role.
    if (await this.overlays.confirm('Delete', message, 'Delete')) await this.close('delete');
  }

  protected close(role: string) {
    // Comes first, so that a finished edit isn't offered again as unsaved typing.
    this.forget();
    const { title, group, ...item } = this.record();
    // A blank folder name becomes null, which leaves one single way to say "no folder".
    return this.overlays.closeModal({ ...item, title, group: group || null }, role);
  }

  protected preview() {
    // Passes the edited record, so a new cut can be looked at before it is saved.
    return this.overlays.openModal(MediaPreviewModal, { media: this.record() });
  }

  protected async presentAlertRadio() {
    const { data, role } = await this.overlays.ask({
      header: 'Existing folders',
      inputs: this.library.folders().map((name) => ({ type: 'radio', label: name, value: name, checked: name === this.record().group })),
      buttons: [
        { text: 'Cancel', role: 'cancel' },
        { text: 'Ok', role: 'ok' },
      ],
    });
    // Cancelling keeps the folder that was there. Confirming without a choice takes the item out
    // of its folder, as missing values become null.
    if (role === 'ok') this.record.update((item) => ({ ...item, group: data?.values ?? null }));
  }

  /** What is saved meanwhile would lack the cut. */
  protected readonly isCutting = signal(false);

  /** The cut is a file of its own, so the stored picture stays until this is saved. */
  protected async cropImage() {
    // Set before the first wait, so that saving is blocked from the moment the cropping begins.
    this.isCutting.set(true);
    try {
      // Gets the picture from its current url, so a second cut starts from the result of the
      // first.
      const stored = await this.overlays.busy(async () => (await fetch(this.record().url)).blob());
      // The name has no extension, so the type is carried over from the stored picture to say what
      // kind of image it is.
      const image = new File([stored], 'image', { type: stored.type });
      const { data: cut } = await this.overlays.openModal<ImageCropperPage, File>(ImageCropperPage, { image });
      // Ends here when the cropper returns no file or the check turns it down; the record keeps
      // its url.
      if (!cut || !(await this.uploads.checkFile(cut))) return;
      // Reading the file happens inside the busy call too, so the wait covers both reading and
      // uploading. A new id gives each cut its own path.
      const url = await this.overlays.busy(async () => this.uploads.uploadMedia(await readDataUrl(cut), `media/${newId()}`));
      // Only the url changes, and only in the copy. The record now differs from the item, so
      // leaving without saving asks first.
      this.record.update((item) => ({ ...item, url }));
    } catch (error) {
      // Failures in fetching, cutting or uploading all end up here, before the url was replaced.
      await this.uploads.tellFailure(error);
    } finally {
      // Runs after the early return and after an error as well; otherwise saving would stay
      // blocked for as long as the modal is open.
      this.isCutting.set(false);
    }
  }
}
