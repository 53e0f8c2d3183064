/*
 * Lists the library's records of one type and, for pictures, two images of the theme, all of which
 * can be narrowed to one folder. The chosen folder is the shared state: the folder list, the
 * records and the theme images are computed from it, and a tap on a folder sets or clears it. A
 * tapped row and a freshly added picture both leave through pick, which closes the modal, while a
 * preview opens another modal and changes nothing here.
 */
import { Component, computed, inject, input, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonItemOption } from '@ionic/angular/ion-item-option';
import { IonItemOptions } from '@ionic/angular/ion-item-options';
import { IonItemSliding } from '@ionic/angular/ion-item-sliding';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonThumbnail } from '@ionic/angular/ion-thumbnail';
import type { MediaRecord } from '#domain/media';
import { Overlays } from '../../platform/overlays/overlays.service';
import { ThemeService } from '../../core/theme.service';
import { EmptyComponent } from '../empty.component';
import { ModalHeaderComponent } from '../modal-header.component';
import { addPicture } from './add-picture';
import { MediaPreviewModal } from './media-preview.modal';
import { MediaService } from './media.service';

/** Not a folder of the library: it also holds the pictures of the theme. */
const themeFolder = 'theme';

/** Staff pick a picture, a film or a sound of the business. Closes with its address under the role "add". */
@Component({
  selector: 'app-media-selector',
  imports: [
    EmptyComponent,
    IonButton,
    IonContent,
    IonIcon,
    IonItem,
    IonItemOption,
    IonItemOptions,
    IonItemSliding,
    IonLabel,
    IonList,
    IonThumbnail,
    ModalHeaderComponent,
  ],
  template: `
    <app-modal-header heading="Media">
      <ng-container end>
        @if (library.folders().length) {
          <ion-button aria-label="Folders" [attr.aria-expanded]="showFolders()" (click)="showFolders.set(!showFolders())">
            <ion-icon slot="icon-only" [name]="showFolders() ? 'close' : 'folder'" aria-hidden="true" />
          </ion-button>
        }
        @if (type() === 'image') {
          <ion-button aria-label="Add a picture" (click)="getImage()"
            ><ion-icon slot="icon-only" name="add-circle" aria-hidden="true"
          /></ion-button>
        }
      </ng-container>
    </app-modal-header>
    <ion-content>
      <div class="page">
        @if (showFolders()) {
          <ion-list>
            @for (folder of shownFolders(); track folder) {
              <ion-item button [detail]="false" (click)="filterFolder.set(filterFolder() ? null : folder)">
                <ion-icon slot="start" name="folder-outline" aria-hidden="true" />
                <ion-label>{{ folder }}</ion-label>
                <ion-icon slot="end" [name]="filterFolder() ? 'close' : 'search'" aria-hidden="true" />
              </ion-item>
            }
          </ion-list>
        }
        @if (returnRelevantMedia(); as records) {
          <ion-list>
            @for (record of records; track record.id) {
              <ion-item-sliding>
                <ion-item button [detail]="false" (click)="pick(record.url)">
                  @if (record.type === 'image') {
                    <ion-thumbnail slot="start"><img [src]="record.url" alt="" loading="lazy" /></ion-thumbnail>
                  }
                  <ion-label>{{ record.title }}</ion-label>
                  <ion-button
                    slot="end"
                    fill="clear"
                    class="with-a-mouse"
                    [attr.aria-label]="'Preview ' + record.title"
                    (click)="preview(record); $event.stopPropagation()"
                  >
                    <ion-icon slot="icon-only" name="aperture" aria-hidden="true" />
                  </ion-button>
                </ion-item>
                <ion-item-options side="end">
                  <ion-item-option color="medium" aria-label="Preview" (click)="preview(record)">
                    <ion-icon slot="icon-only" name="aperture" aria-hidden="true" />
                  </ion-item-option>
                </ion-item-options>
              </ion-item-sliding>
            }
            @for (image of themeImages(); track image.name) {
              <ion-item button [detail]="false" (click)="pick(image.url)">
                <ion-thumbnail slot="start">
                  @if (image.url) {
                    <img [src]="image.url" alt="" />
                  } @else {
                    <ion-icon name="image-outline" aria-hidden="true" />
                  }
                </ion-thumbnail>
                <ion-label>{{ image.name }}</ion-label>
              </ion-item>
            }
          </ion-list>
          @if (!records.length && type() !== 'image') {
            @let kind = type() === 'video' ? 'films' : 'sounds';
            <app-empty
              [icon]="type() === 'video' ? 'film-outline' : 'musical-notes-outline'"
              [heading]="'No ' + kind + (filterFolder() ? ' in this folder' : ' yet')"
              [line]="'Add ' + kind + ' in the media library: Controls, Theme, Media library.'"
            />
          }
        } @else {
          <app-empty loading />
        }
      </div>
    </ion-content>
  `,
  styles: `
    ion-item-sliding {
      content-visibility: auto;
      contain-intrinsic-height: auto 72px;
    }
    ion-thumbnail {
      --size: 56px;
      --border-radius: var(--picture-radius);
      margin-block: var(--space-8);
      background: var(--ground);
    }
    img {
      object-fit: cover;
    }
    ion-thumbnail > ion-icon {
      padding: var(--space-16);
      font-size: var(--text-24);
      color: var(--muted);
    }
    /* Fingers slide the line aside instead */
    @media not (any-pointer: fine) {
      .with-a-mouse {
        display: none;
      }
    }
  `,
})
export class MediaSelectorModal {
  protected readonly overlays = inject(Overlays);
  protected readonly library = inject(MediaService);
  /**
   * The imported function, not this field, is called on the right. It injects its services, so it
   * has to run while the class is being constructed; what it returns can be called later, outside
   * an injection context, as getImage does.
   */
  private readonly addPicture = addPicture();
  private readonly theme = inject(ThemeService);

  /** "image", "video" or "audio". */
  readonly type = input('image');

  /**
   * Holds only whether the folder list is visible. Hiding the list leaves filterFolder as it is,
   * so the records stay narrowed.
   */
  protected readonly showFolders = signal(false);
  /**
   * Null stands for all folders. A tap on a folder sets it when it is null and clears it
   * otherwise, whichever folder was tapped.
   */
  protected readonly filterFolder = signal<string | null>(null);
  protected readonly shownFolders = computed(() => {
    const chosen = this.filterFolder();
    // A chosen folder is listed alone, so the next tap can only clear it. The Set keeps names
    // unique, which the template needs because it tracks rows by name: library folders ['menu',
    // 'theme'] plus the theme folder give ['menu', 'theme'], not a second 'theme'.
    return chosen ? [chosen] : [...new Set([...this.library.folders(), themeFolder])];
  });
  /**
   * Undefined until the library has its media, which the template shows as loading. An empty array
   * is truthy, so a loaded library without matches gets past that and, for films and sounds, to
   * the message that there are none.
   */
  protected readonly returnRelevantMedia = computed(() => {
    const folder = this.filterFolder();
    // Both conditions have to hold. With type 'video' and folder 'menu', a film in another group
    // is left out, and so is a picture in 'menu'; with no folder the group doesn't matter.
    return this.library.media()?.filter((record) => record.type === this.type() && (!folder || record.group === folder));
  });
  protected readonly themeImages = computed(() => {
    // Theme images belong to the type "image" and show with no folder chosen or with the theme
    // folder. Under 'menu' the list is empty, so they don't mix with that folder's records.
    if (this.type() !== 'image' || ![null, themeFolder].includes(this.filterFolder())) return [];
    const { inappicon, navbarlogo } = this.theme.images();
    // Either address may be missing; the row still appears, with an icon in place of the picture.
    // The names are the keys the template tracks, so they have to differ.
    return [
      { name: 'Icon', url: inappicon },
      { name: 'Navbar logo', url: navbarlogo },
    ];
  });

  /**
   * Null passes through too, as from a theme image without an address, so the role alone doesn't
   * prove that there is one.
   */
  protected pick(url: string | null) {
    return this.overlays.closeModal(url, 'add');
  }

  /**
   * Passing the record rather than its address gives the preview a title and its address view. The
   * button for this lies inside a row that picks on click, so the template stops the event there;
   * otherwise the same press would also close this modal.
   */
  protected preview(media: MediaRecord) {
    return this.overlays.openModal(MediaPreviewModal, { media });
  }

  /** A new picture goes into the library and back to whoever asked for one. */
  protected async getImage() {
    // No group is given, so the record is stored with null and is found with no folder chosen. The
    // address comes back once the upload is done, without waiting for the library to take in the
    // record.
    const url = await this.addPicture('New image');
    // Null means that no picture was taken or the upload failed, which has been told by then. The
    // modal stays open for another try or a pick from the list.
    if (url) await this.pick(url);
  }
}
