/*
 * Lists a member's media and lets them add, open, rename and delete it. The member media service
 * holds the records and makes the changes; the page turns each record into a row with a function
 * that it hands to the list. The add button of the navbar and that of the list both lead to the
 * same call. Renaming and deleting run through the feedback service.
 */
import { Component, inject } from '@angular/core';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { MediaPreviewModal } from '../kit/media/media-preview.modal';
import { MemberMediaService, type UserMediaRecord } from '../kit/media/member-media.service';
import { MemberListComponent, type MemberRow } from '../kit/page/member-list.component';
import { MemberPageComponent } from '../kit/page/member-page.component';
import { NavbarComponent } from '../kit/page/navbar.component';
import { Overlays } from '../platform/overlays/overlays.service';

/** What a member has added, to look at, rename and delete. */
@Component({
  selector: 'media-index',
  imports: [MemberListComponent, MemberPageComponent, NavbarComponent],
  template: `
    <app-member-page [named]="{ name: 'Media', icon: 'images' }">
      <app-navbar utilityEmit utilityIcon="add-circle" utilityLabel="Add a picture" (utilityPress)="library.addMedia()" />
      <app-member-list none="Your pictures appear here." adds="Add a picture" (add)="library.addMedia()" [of]="library.media" [row]="row" />
    </app-member-page>
  `,
})
export class MediaIndex {
  private readonly feedback = inject(UiFeedbackService);
  private readonly overlays = inject(Overlays);
  protected readonly library = inject(MemberMediaService);

  /**
   * An arrow function in a field keeps `this` bound to the page when the list calls it.
   */
  protected readonly row = (record: UserMediaRecord): MemberRow => ({
    heading: record.name,
    image: record.url,
    press: () => this.overlays.openModal(MediaPreviewModal, { url: record.url ?? '', type: 'image' }),
    actions: [
      { icon: 'pencil', label: `Rename ${record.name}`, press: () => this.edit(record) },
      { icon: 'trash', label: `Delete ${record.name}`, press: () => this.delete(record.id) },
    ],
  });

  private async edit({ id, name }: UserMediaRecord) {
    const { data, role } = await this.overlays.ask({
      header: 'Edit',
      inputs: [{ name: 'name', placeholder: name }],
      buttons: [
        { text: 'Cancel', role: 'cancel' },
        { text: 'Ok', role: 'ok' },
      ],
    });
    // Any role but ok, such as cancel, leaves the record as it was.
    if (role === 'ok') await this.feedback.saved(this.library.rename(id, data?.values['name'] ?? ''));
  }

  private async delete(id: string) {
    // The deletion is passed as a function, not as a started call, so that it can wait for the
    // answer. A rename is already confirmed by Ok, so its promise is passed running.
    await this.feedback.deleted('Delete media?', () => this.library.delete(id));
  }
}
