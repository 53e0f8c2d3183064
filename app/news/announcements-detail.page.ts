/*
 * Shows one announcement: its name and notes in a card, projected into the shared item page, which
 * adds the film and the button for completing it. The record may still be absent, hence the
 * optional reads. Line breaks in the notes are kept by the pre-line style.
 */
import { Component } from '@angular/core';
import type { AnnouncementRecord } from '#domain/maker';
import { ItemPageComponent } from './item-page.component';
import { makersItem } from './makers-item';

/** Something new in the app, with a film that shows it. */
@Component({
  selector: 'app-announcements-detail',
  imports: [ItemPageComponent],
  template: `
    <app-item-page backTo="/announcements" heading="Announcement" [of]="announcement" [film]="announcement.record()?.announcementVideo">
      <div class="card">
        <h2>{{ announcement.record()?.name }}</h2>
        <p>{{ announcement.record()?.announcementNotes }}</p>
      </div>
    </app-item-page>
  `,
  styles: `
    h2 {
      margin: 0 0 var(--space-8);
      font-size: var(--text-20);
      font-weight: 700;
    }
    p {
      margin: 0;
      white-space: pre-line;
    }
  `,
})
export class AnnouncementsDetailPage {
  /**
   * The function makes a text from the record, so the name Dark mode gives "Announcement: Dark
   * mode".
   */
  protected readonly announcement = makersItem<AnnouncementRecord>('announcements', ({ name }) => `Announcement: ${name}`);
}
