/*
 * Lists the active reminders of the signed-in member, or their recurring notes, and opens the
 * pressed one in a modal. One live query brings both kinds, since they are stored together, and
 * the address decides which of them the filter lets through. Filter and row are handed to the list
 * as functions, which is why they are arrow functions that keep their this.
 */
import { Component, computed, inject, input } from '@angular/core';
import { Router } from '@angular/router';
import { dateText } from '#domain/dates';
import { type ReminderRecord, remindersPath } from '#domain/reminders';
import { rhythms } from '#domain/schedule';
import { pagePath } from '../core/address';
import { AuthService } from '../core/auth.service';
import { live } from '../core/live';
import { NoteCollectionsService } from '../notes/note-collections.service';
import { MemberListComponent, type MemberRow } from '../kit/page/member-list.component';
import { MemberPageComponent } from '../kit/page/member-page.component';
import { NavbarComponent } from '../kit/page/navbar.component';
import { DATABASE } from '../platform/hosts';
import { Overlays } from '../platform/overlays/overlays.service';
import { ReminderDisplayPage } from './reminder-display.page';

type Listed = ReminderRecord & { id: string };

/** A member's active reminders, or their recurring notes, of one notebook or of all. */
@Component({
  selector: 'reminders-index',
  imports: [MemberListComponent, MemberPageComponent, NavbarComponent],
  template: `
    <app-member-page [named]="{ name: recurringNotes ? 'Recurring notes' : 'Reminders', icon: recurringNotes ? 'list' : 'alarm' }">
      <app-navbar utilityIcon="add-circle" utilityLabel="Add" [utilityRoute]="addRoute()" />
      <app-member-list
        [none]="recurringNotes ? 'Notes that come again and again appear here.' : 'What we are to remind you of appears here.'"
        adds="Add"
        (add)="router.navigateByUrl(addRoute())"
        [of]="activeReminders"
        [row]="row"
        [shows]="shows"
      />
    </app-member-page>
  `,
})
export class RemindersMyPage {
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly notebooks = inject(NoteCollectionsService);
  private readonly overlays = inject(Overlays);
  protected readonly router = inject(Router);

  /**
   * Left out, it means the recurring notes of all notebooks.
   */
  readonly ncid = input<string>();
  protected readonly recurringNotes = pagePath().segments[0] === 'myrecurringnotes';
  /**
   * The value comes before its name in the address: member u1 and notebook n1 give
   * /addnoterecurring/u1/n1/ncid. Without a notebook the address ends after the uid.
   */
  protected readonly addRoute = computed(() => {
    if (!this.recurringNotes) return `/addreminder/${this.auth.uid()}`;
    return `/addnoterecurring/${this.auth.uid()}${this.ncid() ? `/${this.ncid()}/ncid` : ''}`;
  });

  /**
   * Gives null instead of a query while nobody is signed in, and asks again when the uid changes.
   * Reminders meant for staff alone are left out by the query itself.
   */
  protected readonly activeReminders = live(() => {
    const uid = this.auth.uid();
    const reminders = uid ? this.database.collection<Listed>(remindersPath(uid)) : null;
    return reminders?.where('archived', '==', false).where('staffOnly', '==', false) ?? null;
  }, []);
  /**
   * Among the recurring notes, a record needs a note and, if a notebook is given, has to belong to
   * it. Among the reminders, records with a note are normally left out.
   */
  protected readonly shows = ({ noteTemplate }: Listed) => {
    // The exception is a note whose notebook is out of reach, which can so still be opened and
    // deleted. That test waits until the notebooks have loaded, or else each note with a notebook
    // would count as left behind for a moment. A note without any notebook doesn't count as left.
    if (!this.recurringNotes) return !noteTemplate || this.isLeft(noteTemplate.collection);
    return !!noteTemplate && (!this.ncid() || noteTemplate.collection === this.ncid());
  };

  /** Nothing leads to the recurring notes of a notebook that is closed to this person by now, or deleted, but they go on. */
  private readonly isLeft = (notebook: string | null) =>
    !!notebook && !this.notebooks.loading() && !this.notebooks.notebooksOf('customer').some(({ id }) => id === notebook);

  /**
   * A single reminder shows its date, a recurring one the parts of its rhythm in one line. Heading
   * and icon go by the note, so a note left behind among the reminders can be told apart.
   */
  protected readonly row = (reminder: Listed): MemberRow => ({
    heading: reminder.noteTemplate ? `Note: ${reminder.noteTemplate.title}` : `Reminder: ${reminder.title ?? ''}`,
    line: reminder.type === 'single' ? dateText(reminder.time) : `Recurring: ${rhythms(reminder).join(' ')}`,
    icon: reminder.noteTemplate ? 'list' : 'notifications',
    press: () => this.display(reminder),
  });

  /**
   * The key has to be called reminder, like the required input of the modal.
   */
  private readonly display = (reminder: Listed) => this.overlays.openModal(ReminderDisplayPage, { reminder });
}
